// The parts of which the sections are made. All use the same spacing and type sizes and the colours of the style
// sheet's classes. They use start and end instead of left and right, so that they work in both directions.

export interface DpbPresetSection {
  /**
   * `named` makes it of the group and a number, for example "Pricing 3", so two sections of a
   * group get different names only as long as their numbers differ.
   */
  name: string
  /** The markup of one `section` element. */
  markup: string
}

/**
 * The start of the address of each image below. The file name is made of a key: `city` becomes
 * `/assets/modules/dpb/city.jpg`, so a renamed key needs a renamed file. Pictures and portraits
 * both end in `.jpg` in this one folder, so a key that stood in `pictures` and in `people` would
 * mean the same file.
 */
const folder = '/assets/modules/dpb/'

/**
 * The alternative text, the width and the height of each picture. The two sizes tell the browser
 * the ratio, so that it can keep the room free until the lazily loaded file arrives. `as const`
 * keeps the entries as tuples; without it each part would be a string or a number to the compiler.
 */
const pictures = {
  workspace: ['A bright desk with a screen, a lamp and a plant', 1440, 900],
  city: ['A city in the evening sun', 1440, 900],
  arches: ['Arches in front of a blue sky', 1440, 900],
  details: ['A notebook and a cup of coffee on a wooden table', 960, 640],
  shelf: ['Shelves with books and vases', 960, 640],
  lounge: ['An armchair beside a lamp', 960, 640],
  parcels: ['Parcels that are ready to leave', 960, 640],
  table: ['A round table with chairs in different colors', 960, 640],
  vases: ['Vases in warm light', 960, 640],
  coffee: ['A cup of coffee beside some books', 960, 640],
  devices: ['A phone that shows a list of messages', 720, 880],
} as const
export type Picture = keyof typeof pictures

/**
 * Joins the parts with line breaks and drops the empty ones, so an optional part can be passed as
 * an empty string and leaves no blank line. Arrays are opened one level deep: `lines('a', '',
 * ['b', 'c'])` gives a, b and c on three lines.
 */
export const lines = (...parts: (string | string[])[]) => parts.flat().filter(Boolean).join('\n')
/**
 * Returns one joined string and not a list, and an empty string for an empty list. The callback
 * also gets the index, by which some sections give one item another look.
 */
export const each = <Item>(items: readonly Item[], markup: (item: Item, index: number) => string) =>
  items.map(markup).join('\n')

/**
 * The space before the classes is added only if there are any, so `block(content)` gives the class
 * `lc-block` and `block(content, 'mb-4')` gives `lc-block mb-4`.
 */
export const block = (content: string, classes = '') =>
  `<div class="lc-block${classes && ` ${classes}`}">\n${content}\n</div>`

/**
 * The classes replace the default and are not added to it: a caller who passes some and still
 * wants round corners has to repeat `rounded-4`.
 */
export const picture = (name: Picture, classes = 'rounded-4') => {
  const [alt, width, height] = pictures[name]
  return `<img class="img-fluid ${classes}" src="${folder}${name}.jpg" alt="${alt}" width="${width}" height="${height}" loading="lazy">`
}

/** A picture that fills a box of the given ratio, whatever its own ratio is. */
export const cover = (name: Picture, ratio = '4x3', classes = 'rounded-4') =>
  `<div class="ratio ratio-${ratio} overflow-hidden ${classes}">\n${picture(name, '').replace('>', ' style="object-fit: cover">')}\n</div>`

/** A picture behind a whole section, dark enough for white text. */
export const behind = (name: Picture, shade = 60) =>
  `background: linear-gradient(rgba(16, 32, 48, .${shade}), rgba(16, 32, 48, .${shade})), url('${folder}${name}.jpg') center / cover no-repeat`

/**
 * Alternative texts for the drawings. The keys are again the file names, here with the ending
 * `.webp`.
 */
const art = {
  parcel: 'A parcel',
  clock: 'A clock',
  chart: 'A growing chart',
  chat: 'Two speech bubbles',
  shield: 'A shield with a check mark',
  bulb: 'A light bulb',
}
type Art = keyof typeof art

/**
 * The attributes state a square of 320, but the style decides the size on the page: the height is
 * the given one and the width follows from the ratio.
 */
export const illustration = (name: Art, height = '6rem', classes = 'mb-3') =>
  `<img class="img-fluid ${classes}" src="${folder}${name}.webp" alt="${art[name]}" width="320" height="320" style="width: auto; height: ${height}" loading="lazy">`

/**
 * The name and the role of each person. The order counts: `everybody` keeps it, and the first team
 * section shows the first four, which are amir, nora, daniel and salma.
 */
const people = {
  amir: ['Amir Hassan', 'Founder'],
  nora: ['Nora Lind', 'Head of Design'],
  daniel: ['Daniel Brooks', 'Finance'],
  salma: ['Salma Farouk', 'Customer Care'],
  youssef: ['Youssef Karam', 'Workshop'],
  maya: ['Maya Cole', 'Marketing'],
  sam: ['Sam Okafor', 'Deliveries'],
  lina: ['Lina Berger', 'Sales'],
} as const
export type Person = keyof typeof people
export const nameOf = (person: Person) => people[person][0]
export const roleOf = (person: Person) => people[person][1]
/**
 * `Object.keys` returns plain strings, hence the cast. The keys come in the order in which they
 * are written above.
 */
export const everybody = Object.keys(people) as Person[]

/**
 * One size serves for both sides, so the portraits are declared as squares. With a class such as
 * `w-100` the picture fills its column, and the size then matters for the ratio.
 */
export const portrait = (person: Person, size = 96, classes = 'rounded-circle') =>
  `<img class="img-fluid ${classes}" src="${folder}${person}.jpg" alt="${nameOf(person)}" width="${size}" height="${size}" loading="lazy">`

/** A small portrait with the name and the role of the person. */
export const signature = (person: Person, role: string = roleOf(person), classes = '') =>
  lines(
    `<div class="lc-block d-flex align-items-center gap-3 ${classes}">`,
    portrait(person, 56),
    '<div>',
    `<p class="fw-bold mb-0" editable="inline">${nameOf(person)}</p>`,
    `<p class="small opacity-75 mb-0" editable="inline">${role}</p>`,
    '</div>',
    '</div>',
  )

/**
 * The key leads to the file, with `logo-` before it, and the value is the alternative text.
 * `companies` keeps this order.
 */
const logos = { harbor: 'Harbor', lumen: 'Lumen', fern: 'Fern', pebble: 'Pebble', atlas: 'Atlas', kite: 'Kite' }
export type Logo = keyof typeof logos
export const companies = Object.keys(logos) as Logo[]
export const logo = (name: Logo, size = 128) =>
  `<img class="img-fluid" src="${folder}logo-${name}.svg" alt="${logos[name]}" width="${size}" height="${size}" loading="lazy">`

export const brand = (light = false) =>
  `<img class="img-fluid" lc-helper="image" src="${folder}brand${light ? '-light' : ''}.svg" alt="Your Brand" width="179" height="44">`

/**
 * One path for each icon, drawn in the box of 24 by 24 that `icon` sets as its `viewBox`. An icon
 * of several shapes, such as `truck`, starts each of them with another `M` in the same string.
 * They are drawn as lines, because `icon` fills nothing unless it is told to.
 */
const strokes = {
  check: 'M4 12.5l5 5L20 6.5',
  star: 'M12 3.5l2.6 5.4 5.9.8-4.3 4.1 1 5.9-5.2-2.8-5.2 2.8 1-5.9L3.5 9.7l5.9-.8z',
  truck:
    'M2.5 6.5h11v10h-11zM13.5 10h4l3.5 3.5v3h-7.5M7 19a2 2 0 1 0 0-4 2 2 0 0 0 0 4zM17 19a2 2 0 1 0 0-4 2 2 0 0 0 0 4z',
  heart: 'M12 20S3.5 15 3.5 9A4.5 4.5 0 0 1 12 7a4.5 4.5 0 0 1 8.5 2c0 6-8.5 11-8.5 11z',
  pin: 'M12 21s-7-6.2-7-11.5a7 7 0 0 1 14 0C19 14.8 12 21 12 21zM12 12a2.5 2.5 0 1 0 0-5 2.5 2.5 0 0 0 0 5z',
  phone:
    'M5 3.5h3.5l1.5 4.5-2 1.5a12 12 0 0 0 6.5 6.5l1.5-2 4.5 1.5V19a1.5 1.5 0 0 1-1.5 1.5C11 20.5 3.5 13 3.5 5A1.5 1.5 0 0 1 5 3.5z',
  mail: 'M3 5.5h18v13H3zM3 6.5l9 6.5 9-6.5',
  clock: 'M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18zM12 7v5.5l3.5 2',
  tools: 'M14.5 6a4 4 0 0 1 5-1.5L17 7l.5 2.5L20 10l2-2.5a4 4 0 0 1-5.5 5L8 21l-3-3 8.5-8.5A4 4 0 0 1 14.5 6z',
  leaf: 'M5 19C4 9 10 4.5 20 4c.5 10-4 16-13 14.5M5 20.5C7 15 10 12 14 10',
}
export type Icon = keyof typeof strokes

/** An icon whose height is six times its font size, so the font size decides how large it is. */
export const icon = (name: Icon, classes = 'text-primary', size = '.5rem', fill = 'none') =>
  `<svg class="${classes}" lc-helper="svg-icon" xmlns="http://www.w3.org/2000/svg" width="6em" height="6em" viewBox="0 0 24 24" fill="${fill}" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round" style="flex: none; font-size: ${size}" aria-hidden="true"><path d="${strokes[name]}"></path></svg>`

/**
 * `more` follows the look, so `button('Choose this', 'light', 'w-100')` gets the classes `btn
 * btn-light w-100`.
 */
export const button = (text: string, look = 'primary', more = '') =>
  `<a class="btn btn-${look}${more && ` ${more}`}" href="#" role="button">${text}</a>`

/**
 * The looks belong to the buttons by position. If a list has only one, the second look is
 * undefined and `button` falls back to its own default, `primary`.
 */
export const buttons = (first: string, second: string, looks = ['primary', 'outline-primary'], classes = '') =>
  block(
    lines(button(first, looks[0], 'btn-lg'), button(second, looks[1], 'btn-lg')),
    `d-flex flex-wrap gap-3 ${classes}`,
  )

/**
 * `heading` passes `undefined` if it has no tone, so that the default colour applies. With a tone
 * the line keeps the colour of its surroundings and is only made fainter.
 */
const over = (text: string, classes = 'text-primary') =>
  `<p class="text-uppercase small fw-bold mb-2 ${classes}" editable="inline">${text}</p>`

interface Words {
  /** A short line above the title. */
  over?: string
  title: string
  /**
   * Without it the paragraph is left out, because `heading` then passes an empty string, which
   * `lines` drops.
   */
  text?: string
}

/** The heading of a section. */
export const heading = ({ over: small, title, text }: Words, size = 'display-6', tone = '') =>
  lines(
    small ? over(small, tone ? 'opacity-75' : undefined) : '',
    `<h2 class="${size} fw-bold" editable="inline">${title}</h2>`,
    text ? `<p class="lead fw-normal ${tone || 'text-muted'}" editable="inline">${text}</p>` : '',
  )

/** The same heading, centred above the content. */
export const titleBlock = (words: Words, tone = '') =>
  `<div class="lc-block text-center mx-auto mb-5" style="max-width: 42rem">\n${heading(words, 'display-6', tone)}\n</div>`

/**
 * The check marks are 1.2rem high, six times the font size of .2rem. `planCard` in the pricing
 * sections looks for the class `text-success` in the finished markup, so a new colour here has to
 * be entered there as well.
 */
export const checks = (items: readonly string[], classes = '') =>
  lines(
    `<ul class="list-unstyled mb-0 ${classes}">`,
    each(
      items,
      text =>
        `<li class="d-flex gap-2 mb-2">${icon('check', 'text-success mt-1', '.2rem')}<span editable="inline">${text}</span></li>`,
    ),
    '</ul>',
  )

/**
 * The classes hold both the number of columns and the gaps. A caller who passes his own has to
 * name both, because the default is then gone.
 */
export const columns = (items: readonly string[], classes = 'row-cols-1 row-cols-md-3 g-4') =>
  lines(
    `<div class="row ${classes}">`,
    each(items, item => `<div class="col">\n${item}\n</div>`),
    '</div>',
  )

/**
 * `h-100` makes the cards of one row equally high. One of the testimonial sections replaces the
 * first `card-body` in the result, so the wrapper has to keep that class and stand before the
 * content.
 */
export const card = (content: string, classes = 'border-0 shadow-sm') =>
  `<div class="card h-100 rounded-4 ${classes}">\n<div class="card-body p-4">\n${content}\n</div>\n</div>`

/** Two parts side by side, or one below the other on phones. */
export const halves = (first: string, second: string, classes = 'align-items-center g-4 gx-lg-5') =>
  lines(
    `<div class="row ${classes}">`,
    `<div class="col-md-6">\n${first}\n</div>`,
    `<div class="col-md-6">\n${second}\n</div>`,
    '</div>',
  )

interface Frame {
  classes?: string
  /**
   * It is put between double quotes, so it must not contain any itself. The value that `behind`
   * returns has only single ones.
   */
  style?: string
  id?: string
}

/**
 * Attributes without a value are left out completely. With the id `pricing-section` and the
 * classes `bg-light`, the section gets that id, the class `py-5 bg-light` and no style. The
 * default `{}` lets a caller leave out the whole frame.
 */
export const section = (content: string, { classes = '', style, id }: Frame = {}) =>
  lines(
    `<section${id ? ` id="${id}"` : ''} class="py-5${classes && ` ${classes}`}"${style ? ` style="${style}"` : ''}>`,
    `<div class="container py-lg-4">\n${content}\n</div>`,
    '</section>',
  )

/** Adds the names to the sections of a group. `numbers` are the numbers in these names. */
export const named = (group: string, numbers: readonly number[], markups: readonly string[]): DpbPresetSection[] =>
  markups.map((markup, index) => ({ name: `${group} ${numbers[index]}`, markup }))
