import * as p from './parts'

/**
 * The keys are printed as column titles, and their order counts, because the footers pick columns
 * by position.
 */
const links = {
  'Get Started': ['How it works', 'Prices', 'Delivery', 'Questions'],
  'About us': ['Our story', 'The team', 'Jobs', 'Showroom'],
  Downloads: ['Catalog', 'Price list', 'Care guide', 'Pictures'],
}
/**
 * Object.entries keeps the order in which such keys are written, so index 0 is Get Started, 1 is
 * About us and 2 is Downloads. The third footer takes the first two, the fourth only index 1, and
 * the last slice(1), the latter two.
 */
const all = Object.entries(links)
/**
 * The year is fixed text and does not move with the clock.
 */
const rights = '© 2026 Your Brand. All rights reserved.'

/**
 * Classes given by a caller replace the default as a whole, so they have to bring
 * text-decoration-none along if the links should stay without a line.
 */
const list = (items: string[], classes = 'link-secondary text-decoration-none') =>
  `<ul class="list-unstyled mb-0">\n${p.each(items, item => `<li class="mb-2"><a class="${classes}" href="#">${item}</a></li>`)}\n</ul>`
/**
 * When classes is left out, undefined is passed on, and that makes the default of list apply, as
 * in column(all[1]).
 */
const column = ([title, items]: [string, string[]], classes?: string) =>
  p.block(p.lines(`<h3 class="h6 fw-bold mb-3" editable="inline">${title}</h3>`, list(items, classes)))
/**
 * Unlike list, this one adds text-decoration-none itself, so callers pass just the color and, if
 * needed, the size.
 */
const inLine = (items: string[], classes: string) =>
  p.each(items, item => `<a class="text-decoration-none ${classes}" href="#">${item}</a>`)
/**
 * Meant for column, where it takes the place of the whole default.
 */
const onDark = 'link-light text-decoration-none opacity-75'

/**
 * The classes reach only the icon. The text beside it inherits its color from the footer, so it
 * turns light by itself inside text-bg-dark.
 */
const contact = (classes = '') =>
  p.each(
    [
      ['pin', '12 Garden Street, Cairo'],
      ['phone', '+20 2 0000 0000'],
      ['mail', 'hello@example.com'],
    ] as const,
    ([icon, text]) =>
      `<div class="lc-block d-flex gap-2 mb-2">\n${p.icon(icon, classes, '.22rem')}\n<span class="text-break" editable="inline">${text}</span>\n</div>`,
  )

/**
 * Narrows the padding by editing the finished markup of p.section. The replace changes only the
 * first py-lg-4 that it finds, and if p.section stopped writing that class, the string would come
 * back unchanged and without an error.
 */
const foot = (content: string, classes = '', style = '') =>
  p.section(content, { classes: classes.trim(), style }).replace('py-lg-4', 'py-lg-3')

/**
 * The first footer styles its plain lists by its own style element, with each rule kept under
 * .footer-links so that it does not touch other lists. Where the ground is dark and the brand is
 * shown, it is called as p.brand(true).
 */
export default p.named(
  'Footer',
  [1, 2, 3, 4, 5, 6, 7],
  [
    p.lines(
      '<section class="footer-links py-5">',
      '<style>',
      '.footer-links ul { padding-inline-start: 0; list-style: none }',
      '.footer-links li { margin-bottom: 15px }',
      '.footer-links li a { color: var(--bs-body-color); text-decoration: none }',
      '</style>',
      '<div class="container">',
      '<div class="row g-4">',
      `<div class="col-lg-3">\n${p.block(p.brand(), 'mb-3')}\n${p.block('<p class="small text-muted" editable="inline">Furniture for people who stay a little longer.</p>')}\n</div>`,
      p.each(
        all,
        ([title, items]) =>
          `<div class="col-sm-4 col-lg-3">\n${p.block(p.lines(`<h3 class="h6 fw-bold mb-3" editable="inline">${title}</h3>`, `<ul>\n${p.each(items, item => `<li><a href="#">${item}</a></li>`)}\n</ul>`))}\n</div>`,
      ),
      '</div>',
      '</div>',
      '</section>',
    ),
    foot(
      p.lines(
        p.block(p.brand(), 'text-center mb-4'),
        p.block(
          inLine(['Products', 'Prices', 'About us', 'Jobs', 'Contact'], 'link-dark'),
          'd-flex flex-wrap justify-content-center gap-3 gap-md-4 mb-4',
        ),
        p.block(`<p class="small text-muted text-center mb-0" editable="inline">${rights}</p>`),
      ),
      'border-top',
    ),
    foot(
      p.lines(
        '<div class="row g-4">',
        `<div class="col-lg-4">\n${p.block(p.brand(true), 'mb-3')}\n${p.block('<p class="opacity-75" editable="inline">We make furniture that you will still like in twenty years.</p>')}\n</div>`,
        p.each(all.slice(0, 2), entry => `<div class="col-6 col-lg-2">\n${column(entry, onDark)}\n</div>`),
        `<div class="col-lg-4">\n<h3 class="h6 fw-bold mb-3" editable="inline">Contact</h3>\n${contact('opacity-75')}\n</div>`,
        '</div>',
        '<hr class="my-4">',
        p.block(`<p class="small opacity-75 mb-0" editable="inline">${rights}</p>`),
      ),
      'text-bg-dark',
    ),
    foot(
      p.lines(
        '<div class="row g-4">',
        `<div class="col-md-4">\n${p.block(p.brand(), 'mb-3')}\n${contact('text-primary')}\n</div>`,
        `<div class="col-md-4">\n${p.block(p.lines('<h3 class="h6 fw-bold mb-3" editable="inline">Open</h3>', '<p class="mb-1" editable="inline">Sunday to Thursday, 9 to 17</p>', '<p class="mb-0" editable="inline">Saturday, 10 to 14</p>'))}\n</div>`,
        `<div class="col-md-4">\n${column(all[1])}\n</div>`,
        '</div>',
      ),
      'bg-light',
    ),
    p.lines(
      '<section class="border-top py-4">',
      '<div class="container d-flex flex-wrap align-items-center justify-content-between gap-3">',
      p.block(p.brand()),
      p.block(inLine(['Imprint', 'Privacy', 'Contact'], 'link-secondary'), 'd-flex flex-wrap gap-3'),
      '</div>',
      '</section>',
    ),
    foot(
      p.lines(
        '<div class="row align-items-center g-4">',
        `<div class="col-lg-7">\n${p.block(p.heading({ title: 'Let us stay in touch', text: 'Write to us, and we will send you our new catalog in spring.' }, 'h2', 'text-white'))}\n</div>`,
        `<div class="col-lg-5 text-lg-end">\n${p.block(p.button('hello@example.com', 'light', 'btn-lg'))}\n</div>`,
        '</div>',
        '<hr class="my-4">',
        '<div class="d-flex flex-wrap justify-content-between gap-3">',
        p.block(`<p class="small mb-0" editable="inline">${rights}</p>`),
        p.block(inLine(['Products', 'Prices', 'Contact'], 'link-light small'), 'd-flex flex-wrap gap-3'),
        '</div>',
      ),
      'text-bg-primary',
    ),
    foot(
      p.lines(
        '<div class="row g-4 align-items-end">',
        `<div class="col-md-6">\n${p.block(p.brand(true), 'mb-4')}\n${contact('opacity-75')}\n</div>`,
        `<div class="col-md-6">\n<div class="row g-4">\n${p.each(all.slice(1), entry => `<div class="col-6">\n${column(entry, onDark)}\n</div>`)}\n</div>\n</div>`,
        '</div>',
        p.block(`<p class="small opacity-75 mt-5 mb-0" editable="inline">${rights}</p>`),
      ),
      'text-white',
      p.behind('city', 78),
    ),
  ],
)
