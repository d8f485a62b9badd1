/*
 * Pins both sides of the markup limits: a large but ordinary document comes back from readInput
 * unchanged, while markup that would be slow to clean is refused as too_long.
 */
import { expect, test } from 'vitest'
import { printableTemplates } from '../modules/printing/tables'
import type { Context } from './context'
import { readInput } from './input'

/**
 * An empty context is enough, since no field that refers to another record is sent and so nothing
 * is looked up.
 */
const read = (content: string) => readInput({} as Context, printableTemplates, ['content'], { content })
const many = (count: number, piece: (place: number) => string) =>
  Array.from({ length: count }, (_, n) => piece(n)).join('')

test('long tables and large pictures are stored as they are', async () => {
  const cell =
    '<td class="a" width="64" height="20" style="color: red; border: none"><span style="color: blue">1</span></td>'
  const picture = `<img alt="a &lt; b" src="data:image/png;base64,${`${'QUJD'.repeat(15)}QUJ/`.repeat(2 ** 14)}" />`
  // Ten cells with 8 tags, attributes and texts each make 80 a row, so about 81,000 in all, well
  // under the 200,000 of mostMarkup.
  const content = `<table><tbody>${many(1000, () => `<tr>${cell.repeat(10)}</tr>`)}</tbody></table>${picture}`
  expect(await read(content.replace('a &lt; b', 'a < b'))).toEqual({ content })
})

test.each([
  ['tags', '<b>a</b>'.repeat(200_000)],
  ['attributes', `<b ${many(300_000, n => `a${n} `)}>`],
  ['attributes behind a value that looks like a tag', `<b a='<i c="' ${many(300_000, n => `a${n} `)}">`],
  ['entities', '&amp;'.repeat(300_000)],
  ['comments in an address', `<a href="${'a'.repeat(100_000)}${'<!---->'.repeat(10_000)}">b</a>`],
  ['tags within each other', '<b>'.repeat(1000)],
])('nobody waits for the cleaning of too many %s', async (_, content) => {
  expect(
    await read(content).then(
      () => 'stored',
      ({ errors }) => errors.content,
    ),
  ).toBe('too_long')
})
