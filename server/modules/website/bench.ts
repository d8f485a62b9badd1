/*
 * Measures how fast pages are listed, found, read and published when there are many large ones. It
 * fills the tables first, then takes the id of a listed page for the figures on a single page.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

const at = 'modules/web/pages'

/**
 * The id in the markup has to match a key of `texts` below, `m-7` for paragraph 7.
 */
const paragraph = (n: number) =>
  `<div class="lc-block mb-3"><p editable="inline" dpb-i18n-id="m-${n}">We deliver <b>${n} desks</b> a day.</p></div>`
const paragraphs = Array.from({ length: 2000 }, (_, n) => paragraph(n))
const view = `<section class="container py-5">${paragraphs.join('')}</section>`
const texts = Object.fromEntries(paragraphs.map((_, n) => [`m-${n}`, `We deliver <b>${n} desks</b> a day.`]))
const translations = JSON.stringify({ en: texts, ar: texts })

export default defineBench(async ({ owner, fill, figure }) => {
  // The order matters, since the second insert reads the pages made by the first. Padding brings
  // each view to 300,000 characters, and the id at its end makes them differ.
  await fill(
    sql`
      insert into web_pages (title, slug)
      select jsonb_build_object('en', 'Page ' || n, 'ar', 'صفحة ' || n), 'page-' || n from generate_series(1, 1000) n`,
    sql`insert into web_page_contents (page_id, view) select id, ${view.padEnd(300_000)}::text || id from web_pages`,
  )
  const [{ id }] = (await owner.get(at)).body.data
  await figure('20 of 1,000 pages', () => owner.get(`${at}?per_page=20`), { atMost: 50 })
  // Among the titles from 1 to 1000, only "Page 999" contains this text.
  await figure('Finding a page by its title', () => owner.get(`${at}?search=999`), { atMost: 50 })
  await figure('A page with its 300 KB', () => owner.get(`${at}/${id}`), { atMost: 50 })
  await figure('Publishing it with 2,000 texts', () => owner.put(`${at}/${id}/content`, { view, translations }), {
    atMost: 200,
  })
})
