/*
 * Checks which callers a limit counts as one: IPv6 addresses shrink to their first four groups,
 * while IPv4 addresses, plain or mapped, stay whole.
 */
import { expect, test } from 'vitest'
import { networkOf } from './network'

test.each([
  ['2001:db8:1:2::7', '2001:db8:1:2::/64'],
  ['2001:0DB8:1:2:ffff:ffff:ffff:ffff', '2001:db8:1:2::/64'],
  ['2001:db8::1:2:3:4:5', '2001:db8:0:1::/64'],
  ['2001:db8::7', '2001:db8:0:0::/64'],
  ['fe80::7%eth0', 'fe80:0:0:0::/64'],
  ['::1', '0:0:0:0::/64'],
  ['::ffff:cb00:7107', '203.0.113.7'],
  ['203.0.113.7', '203.0.113.7'],
  ['local', 'local'],
])('%s belongs to %s', (address, network) => expect(networkOf({ address })).toBe(network))
