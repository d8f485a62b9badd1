/*
 * Works in the website's page builder as its users do, with mouse, keyboard and source code, and
 * checks what is stored afterwards. Most tests put a page on the server with `openBuilder`, change
 * it inside the builder's frame with the tools from `toolsOf`, publish, and load the builder
 * again, so that they judge the stored page and not what the editor still holds in memory. A page
 * consists of markup, the `view`, and of translations that are tied to its elements by
 * `dpb-i18n-id`; several tests therefore look at both languages.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

const pages = 'modules/web/pages'
const titled = (title: string) => ({ translations: { en: { title }, ar: { title } } })
/**
 * The first test expects the inserted picture to have a natural width of 1, which holds for this
 * image only.
 */
const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/** Opens a page with this content in the builder, and returns what a user does there. */
const openBuilder = async (content = {}) => {
  // The page is created first and gets its content in a second request, since the address of the
  // content needs the new id.
  const { id } = (await prepare(pages, titled('Tried out'))).data
  await prepare(`${pages}/${id}/content`, content, undefined, 'PUT')
  const page = await openPage({ as: owner(), expected: /409/ })
  const open = async () => {
    await load(page, `/website/pages/web-editor/${id}`)
    // The editor can be used once Publish is enabled. Without this wait, the first clicks of a
    // test could come before the content is loaded.
    await page.locator('.n-button--success-type:not([disabled])', { hasText: 'Publish' }).waitFor()
  }
  await open()
  return { id, page, open, ...toolsOf(page) }
}

/**
 * The locators are looked up anew at each use, so these tools still work after `open` has loaded
 * the page again. `press` ties the name to the end of the button's text: `Hero 1` fits a button
 * with an icon before it, but not `Hero 10`.
 */
const toolsOf = (page: Page) => {
  const frame = page.frameLocator('iframe[title=Page]')
  // The name may begin with an icon.
  const press = (name: string) => page.getByRole('button', { name: new RegExp(`^\\W*${name}$`) }).click()
  return {
    frame,
    main: frame.locator('main'),
    press,
    tab: (name: string) => page.locator('.n-tabs-tab', { hasText: name }).click(),
    group: (title: string) => page.locator('.n-collapse-item__header', { hasText: title }).click(),
    showIn: (language: string) => choose(page, page.locator('.n-select.language'), language, { typed: false }),
    async publish() {
      // Listening starts before the click, because a quick answer would otherwise be missed and
      // the wait would run into its timeout.
      const answer = page.waitForResponse(response => /\/content$/.test(response.url()))
      await press('Publish')
      expect((await answer).status()).toBe(200)
    },
    async source() {
      await press('Source Code')
      await page.locator('.cm-content').waitFor()
    },
  }
}

/**
 * Uploads the small picture under the given name and inserts it. It ends when the dialog is
 * hidden, since the dialog would catch the clicks that follow.
 */
const pickNewFile = async (page: Page, name: string) => {
  const dialog = page.locator('.file-manager-dialog')
  const chooser = page.waitForEvent('filechooser')
  await dialog.getByRole('button', { name: 'Upload File' }).click()
  await (await chooser).setFiles({ name, mimeType: 'image/png', buffer: png })
  await dialog.locator('.entry-card', { hasText: name }).click()
  await dialog.getByRole('button', { name: 'Insert' }).click()
  await dialog.waitFor({ state: 'hidden' })
}

test('a member makes a page out of sections, in both languages, and the menu leads to it', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/website/pages/create')
  await page.getByLabel('Page Title (EN)').fill('Spring')
  await page.getByLabel('Page Title (AR)').fill('الربيع')
  await page.getByRole('button', { name: 'Publish' }).click()
  // The form empties its fields after it has saved. Leaving before that could cut the request off.
  await expect.poll(() => page.getByLabel('Page Title (EN)').inputValue()).toBe('')
  await page.getByRole('link', { name: 'Website Pages' }).first().click()
  await fromMenu(page, /Spring/, 'Open Page Editor')

  const { frame, main, press, group, tab, showIn, publish } = toolsOf(page)
  await press('Hero 1')
  await group('Features')
  await press('Features 1')
  await main.locator('h1').click()
  await page.keyboard.press('Control+A')
  await page.keyboard.type('New in spring')
  await press('Insert after')
  await press('List Group')
  await main.locator('.list-group-item').first().click()
  // `Add Item` belongs to the list, while the click has selected one of its entries.
  await press('Select parent')
  await press('Add Item')
  await main.locator('img').click()
  await press('Select Image')
  await pickNewFile(page, "Omar's desk.png")
  await tab('Styles')
  await group('Background Image')
  await main.locator('h1').click()
  await press('Select Image')
  await pickNewFile(page, "Mona's wall.png")
  await showIn('Arabic')
  await main.locator('h1').click()
  await page.keyboard.press('Control+A')
  await page.evaluate(() => navigator.clipboard?.writeText('جديد الربيع').catch(() => {}))
  // `insertText` only causes an input event and no key events, unlike the typing of the English
  // text.
  await page.keyboard.insertText('جديد الربيع')
  await press('Mobile')
  expect(
    await frame.locator('html').evaluate(root => [root.clientWidth < 321, getComputedStyle(root).direction]),
  ).toEqual([true, 'rtl'])
  // Leaving with unpublished changes brings up a question. Staying must keep them, as `publish`
  // stores them right afterwards.
  await page.getByRole('link', { name: 'Pages' }).click()
  await page.getByRole('button', { name: 'Keep Editing' }).click()
  await publish()

  await load(page, '/website/pages')
  await fromMenu(page, /Spring/, 'Open Page Editor')
  await main.getByText('New in spring').waitFor()
  expect(await main.locator('.list-group-item').allInnerTexts()).toHaveLength(4)
  const addresses = await main.evaluate(root => [
    root.querySelector('img')!.naturalWidth,
    getComputedStyle(root.querySelector('h1')!).backgroundImage,
  ])
  // A width of 1 proves that the picture loads from its stored address. The name `Mona's wall.png`
  // must become `Mona%27s%20wall.png`; `encodeURIComponent` alone would leave the apostrophe as it
  // is.
  expect(addresses).toEqual([1, expect.stringMatching(/^url\(".*\/Mona%27s%20wall\.png"\)$/)])
  await showIn('Arabic')
  await main.getByText('جديد الربيع').waitFor()

  await load(page, '/website/menus')
  await page.getByRole('button', { name: 'Add New' }).click()
  await page.getByLabel('Name (EN)').fill('New')
  await page.getByLabel('Name (AR)').fill('جديد')
  await choose(page, page.getByPlaceholder('Type to search pages').or(page.locator('.smart-select')).last(), 'Spring')
  await page.getByRole('button', { name: 'Submit' }).click()
  await page.getByText('New', { exact: true }).waitFor()
})

test('texts of the page are reached, changed and left by the keyboard alone', async () => {
  const view = '<section><div><h1>Desks</h1><img alt=""><p>Made of oak</p></div></section>'
  const { main, page, publish, open } = await openBuilder({ view })
  const rewrite = async (text: string) => {
    await page.keyboard.press('Control+A')
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  // From here on no mouse is used. The image stands between the two texts, which is why the way
  // from the heading to the paragraph takes two more steps down. Enter at the end of `rewrite`
  // must leave the text: a line break or a further paragraph would show in the comparison at the
  // end.
  await main.focus()
  await page.keyboard.press('ArrowDown')
  await rewrite('Chairs')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowDown')
  await rewrite('Made of steel')
  await publish()
  await open()
  expect(await main.locator('h1, p').allInnerTexts()).toEqual(['Chairs', 'Made of steel'])
})

test('a word inside a paragraph, and another text in Arabic', async () => {
  const view = '<section><div><p>We sell <b>desks</b></p></div></section>'
  const { main, page, publish, open, showIn } = await openBuilder({ view })
  // The position near the left edge hits `We` and not the bold word. Three steps from the start
  // lead behind `We `, and four more with Shift select `sell`, which `make` replaces.
  await main.locator('p').click({ position: { x: 20, y: 8 } })
  await page.keyboard.press('Home')
  for (let at = 0; at < 3; at++) await page.keyboard.press('ArrowRight')
  for (let at = 0; at < 4; at++) await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.type('make')
  await main.locator('b').click()
  await page.keyboard.press('Home')
  await page.keyboard.type('good ')
  await showIn('Arabic')
  await main.locator('p').click({ position: { x: 300, y: 8 } })
  await page.keyboard.press('Control+A')
  await page.keyboard.insertText('نصنع المكاتب')
  await publish()
  await open()
  // Ids are left out because the builder assigns them, and hard spaces count as plain ones, since
  // browsers may insert them for spaces typed at the edge of a text.
  const shown = async () =>
    (await main.locator('p').innerHTML()).replace(/ dpb-i18n-id="[^"]+"|&nbsp;/g, text =>
      text === '&nbsp;' ? ' ' : '',
    )
  expect(await shown()).toBe('We make <b>good desks</b>')
  await showIn('Arabic')
  expect(await shown()).toBe('نصنع المكاتب')
})

/** Translated texts. The name of each block says what the test does with it. */
const blocks = (one: string, two: string) => ({
  added: `<li class="list-group-item">${one}</li><li class="list-group-item">${two}</li>`,
  inserted: `<li>${one}</li><li>${two}</li>`,
  moved: `<li>${one}</li><li>${two}</li>`,
  deleted: `<li>${one}</li><li>${two}</li>`,
  classed: `<li>${one}</li><li>${two}</li>`,
  typed: `\n<li>typed ${one}</li>\n<li>typed ${two}</li>\n`,
  copied: `copied ${one}`,
})
const texts = { en: blocks('one', 'two'), ar: blocks('واحد', 'اثنان') }
/**
 * Each block becomes a line such as `<div id="moved"><ul dpb-i18n-id="m-moved">…</ul></div>`. The
 * id of the `div` tells `read` which block it has found, and `m-moved` is the key under which
 * `byId` files the texts of both languages.
 */
const translated = Object.entries(texts.en).map(([name, text]) => {
  const tag = name === 'copied' ? 'p' : 'ul'
  const classes = name === 'added' ? ' class="list-group"' : ''
  return `<div id="${name}"><${tag}${classes} dpb-i18n-id="m-${name}">${text}</${tag}></div>`
})
const byId = (texts: object) => Object.fromEntries(Object.entries(texts).map(([name, text]) => [`m-${name}`, text]))

test.each([
  ['English', 'Arabic'],
  ['Arabic', 'English'],
])('nothing that is changed in %s is lost, and the texts in %s stay', async (shown, other) => {
  const { page, main, press, group, showIn, source, publish, open } = await openBuilder({
    view: `<section>\n${translated.join('\n')}\n</section>`,
    translations: JSON.stringify({ en: byId(texts.en), ar: byId(texts.ar) }),
  })
  // Blocks with the same id are joined. This matters for `copied`, whose line is pasted a second
  // time in the source and then yields its markup twice.
  const read = () =>
    main.evaluate(root => {
      const found: Record<string, string> = {}
      for (const { id, innerHTML } of root.querySelectorAll('div[id]'))
        found[id] = (found[id] ?? '') + innerHTML.replace(/ dpb-i18n-id="[^"]+"/g, '')
      return found
    })
  // The language under test is shown last, so that the edits after the first call are made in it.
  const inBoth = async () => {
    await showIn(other)
    const others = await read()
    await showIn(shown)
    return { [other]: others, [shown]: await read() }
  }
  const before = await inBoth()

  const first = (block: string) => main.locator(`#${block} li`).first()
  await first('added').click()
  await press('Select parent')
  await press('Add Item')
  await first('inserted').click()
  await press('Insert after')
  await group('Base')
  await press('Horizontal Rule')
  await first('moved').click()
  await press('Move down')
  await first('deleted').click()
  await press('Delete')
  await first('classed').click()
  await page.getByLabel('Class').fill('fw-bold')
  await source()
  const line = (text: string) => page.locator('.cm-line', { hasText: text })
  await line('typed').last().click()
  await page.keyboard.press('End')
  await page.keyboard.type('<li>new</li>')
  await line('copied').last().click()
  // Selects the line from its end to its start, copies it, and pastes it on a new line below.
  for (const key of ['End', 'Shift+Home', 'Control+C', 'End', 'Enter', 'Control+V']) await page.keyboard.press(key)
  await page.keyboard.press('Escape')

  const after = await inBoth()
  // The name goes into both arrays so that a failure tells which block stayed unchanged.
  for (const name of Object.keys(texts.en)) expect([name, after[shown][name]]).not.toEqual([name, before[shown][name]])
  const { copied, ...same } = after[other]
  // A pasted block appears in the other language too. The pattern cuts a text that consists of two
  // equal halves down to one, so that the rest can be compared with the state before.
  expect({ ...same, copied: copied.replace(/^(.*)\1$/, '$1') }).toEqual(before[other])
  await publish()
  await open()
  expect(await inBoth()).toEqual(after)
})

test('all sections stand in the page at each width and in both directions', async () => {
  const { id, page, main, frame, press, group, showIn, publish } = await openBuilder()
  const hosts = new Set<string>()
  // Collects the hosts of all requests from now on. At the end only the client's own may be among
  // them, so no section may load a picture or font from elsewhere.
  page.on('request', request => hosts.add(new URL(request.url()).host))
  let count = 0
  for (const title of [
    'Hero',
    'Content',
    'Features',
    'Gallery',
    'Call To Action',
    'FaQ',
    'Pricing',
    'Team',
    'Testimonials',
    'Footer',
  ]) {
    // The group `Hero` is open from the start, and a click would close it.
    if (title !== 'Hero') await group(title)
    // By name, since those of the group that is just closing may still be visible.
    const cards = page.getByRole('button', { name: new RegExp(`^${title} \\d+$`, 'i') })
    await cards.first().waitFor()
    for (const card of await cards.all()) await card.click()
    count += await cards.count()
  }
  expect([count, await main.locator('> section').count()]).toEqual([70, 70])
  await press('Sections')
  await press('Element')
  // Images that load lazily may stay empty while they are out of view, and would then count as
  // faults below.
  await main.evaluate(root => root.querySelectorAll('img').forEach(image => (image.loading = 'eager')))

  for (const language of ['English', 'Arabic']) {
    await showIn(language)
    for (const size of ['Desktop', 'Tablet', 'Mobile']) {
      await press(size)
      // Gives `[false, []]` when all is well. A page with a scroll width of 400 in a frame of 320
      // gives `400 wide`, and images without a natural width are listed by address. It is polled
      // because layout and images need a moment after each switch.
      const faults = () =>
        frame
          .locator('html')
          .evaluate(root => [
            root.scrollWidth > root.clientWidth && `${root.scrollWidth} wide`,
            [...root.querySelectorAll('img')].filter(image => !image.naturalWidth).map(image => image.src),
          ])
      await expect.poll(faults, { message: `${language} ${size}` }).toEqual([false, []])
    }
  }
  expect([...hosts]).toEqual([new URL(page.url()).host])
  await publish()
  expect((await prepare(`${pages}/${id}`)).data.view).toBe(await main.innerHTML())
})

test('whoever publishes is told that somebody else has done so in the meantime', async () => {
  const { id, page, main, press } = await openBuilder({ view: '<section><div><p>Mine</p></div></section>' })
  // Stores other content behind the back of the builder, which has already loaded the page.
  await prepare(`${pages}/${id}/content`, { view: '<p>Theirs</p>' }, undefined, 'PUT')
  await main.locator('p').click()
  await page.keyboard.type('!')
  // `publish` is of no use here, since it insists on a 200 for the first answer.
  await press('Publish')
  await page.getByText('Published in the Meantime').waitFor()
  await page.getByRole('button', { name: 'Replace' }).click()
  await expect.poll(async () => (await prepare(`${pages}/${id}`)).data.view).toContain('Mine')
})
