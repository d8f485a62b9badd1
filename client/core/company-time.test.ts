import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { companyDay, companyMoment, companyTime } from './company-time'
import { formatDateTime } from './format'
import { timeOfDay } from './helpers/time'

const here = process.env.TZ
beforeEach(() => void setActivePinia(createPinia()))
afterEach(() => {
  if (here) process.env.TZ = here
  else delete process.env.TZ
})

test.each(['Africa/Cairo', 'UTC', 'America/Los_Angeles', 'Pacific/Auckland'])(
  'the company has one time, seen from %s',
  zone => {
    process.env.TZ = zone
    const night = '2026-12-28T22:15:00.000Z'
    expect([companyDay(night), formatDateTime(companyTime(night))]).toEqual(['2026-12-29', '2026/12/29 12:15 AM'])
    expect(timeOfDay(companyTime(companyMoment({ hours: 0, minutes: 15 }))!)).toMatchObject({ hours: 0, minutes: 15 })
  },
)
