/*
 * Prepares seven sections that present services, products and figures, and exports them through
 * p.named as finished strings. Each table at the top feeds particular sections: its first cell
 * picks an icon, an illustration or a photo by name, and the remaining cells become text. The
 * helper feature gives the title and its sentence one look in four of the sections, directly or by
 * way of rich. All of it runs once at import, so the constants have to be defined before the
 * export.
 */
import * as p from './parts'

/**
 * Gives back two sibling elements without a common parent, which is why the callers put a block, a
 * card body or a div around it. In the sections with an icon at the side that div matters, because
 * the parent is a flex row and would otherwise set title and sentence next to each other.
 */
const feature = (title: string, words: string) =>
  p.lines(
    `<h3 class="h5 fw-bold" editable="inline">${title}</h3>`,
    `<p class="text-muted mb-0" editable="inline">${words}</p>`,
  )

/**
 * The first three rows do double duty: the opening section cuts them out with slice(0, 3), and the
 * promise section shows all six. Whatever should be seen in both has to stand at the top. The
 * first cell is a name for p.icon.
 */
const services = [
  ['truck', 'Quick delivery', 'What you order before noon leaves our warehouse on the same day.'],
  ['tools', 'Put up for you', 'Our people bring their tools along and take the packaging with them.'],
  ['heart', 'Made with care', 'Each piece is checked by two people before it may leave the workshop.'],
  ['leaf', 'Good for the planet', 'For every table that we build, we plant three trees.'],
  ['clock', 'There for you', 'Somebody answers your call, on six days a week and without a queue.'],
  ['star', 'Five years of guarantee', 'If something breaks, we mend it or bring you a new one.'],
] as const

/**
 * These names go to p.illustration and not to p.icon, so clock here and clock in the services are
 * looked up by different helpers. The section title speaks of six reasons in fixed text, which has
 * to match the number of rows.
 */
const illustrated = [
  ['parcel', 'Every parcel in view', 'You know where your order is, from our shelf to your door.'],
  ['chart', 'Figures that you understand', 'What sells, what stands around and what is missing, on one page.'],
  ['chat', 'Answers within minutes', 'Write to us wherever you like. It always reaches the same team.'],
  ['shield', 'Your data stays yours', 'It lies in one safe place, and nobody else gets to see it.'],
  ['clock', 'Hours saved each week', 'Whatever comes round again is done before you think of it.'],
  ['bulb', 'Ideas that suit you', 'Once a month we show you what others in your trade do well.'],
] as const

/**
 * The names are photos for p.cover. They are drawn with rounded-0 because the card around them has
 * rounded-4 and overflow-hidden and clips the corners itself; rounding the picture too would also
 * round its lower edge, where the text begins.
 */
const picked = [
  ['lounge', 'To sit down', 'Armchairs with room for you and a good book.'],
  ['shelf', 'To put away', 'Shelves from a hand to a whole wall wide.'],
  ['table', 'To come together', 'Tables for two, for four, and for all.'],
] as const

/**
 * Puts the editable="rich" mark on an inner div and leaves the outer one as the block, so title
 * and sentence form one editable area. Only the section with the devices picture uses it, two on
 * each side.
 */
const rich = (title: string, words: string) =>
  `<div class="lc-block py-3">\n<div editable="rich">\n${feature(title, words)}\n</div>\n</div>`

/**
 * The last cell is completed to a class, so primary becomes bg-primary, and it has to be the name
 * of a Bootstrap theme color or the tile stays without a background. The tiles are col-sm-6
 * col-lg-3, so four of them fill one row on wide screens and two rows of two on smaller ones.
 */
const counted = [
  ['parcel', '12,400', 'parcels sent', 'primary'],
  ['clock', '48 h', 'until they arrive', 'secondary'],
  ['chat', '4 min', 'until you get an answer', 'danger'],
  ['chart', '+ 30 %', 'more orders in a year', 'info'],
] as const

/**
 * In the desk and chair section the second pair has its text before the picture, for the
 * alternating look on wide screens. Stacked on a phone, that order would part from the first pair,
 * so flex-column-reverse puts the picture on top again and flex-md-row ends this from md up. The
 * devices picture does something similar with order-first and order-lg-0: first when stacked, in
 * the middle from lg on. In the colored tiles the gradient has the same tint at both ends, so it
 * is an even shade over the theme color that helps the light text stand out.
 */
export default p.named(
  'Features',
  [1, 2, 3, 4, 5, 6, 7],
  [
    p.section(
      p.lines(
        p.titleBlock({ title: 'Why people come back', text: 'Good products are only half of it.' }),
        p.columns(
          services
            .slice(0, 3)
            .map(([icon, title, words]) =>
              p.block(
                p.lines(`<div class="mb-3">\n${p.icon(icon)}\n</div>`, feature(title, words)),
                'text-center px-lg-3',
              ),
            ),
        ),
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ over: 'Our promise', title: 'All of this comes with every order' }),
        p.columns(
          services.map(([icon, title, words]) =>
            p.lines(
              '<div class="lc-block d-flex gap-3">',
              p.icon(icon, 'text-primary', '.4rem'),
              `<div>\n${feature(title, words)}\n</div>`,
              '</div>',
            ),
          ),
          'row-cols-1 row-cols-md-2 row-cols-lg-3 g-4 g-lg-5',
        ),
      ),
      { classes: 'bg-light overflow-hidden' },
    ),
    p.section(
      p.lines(
        p.halves(
          p.picture('workspace'),
          p.block(
            p.heading(
              {
                over: 'Work',
                title: 'A desk that keeps up with you',
                text: 'Its height changes at the touch of a finger, and it remembers what you like.',
              },
              'h2',
            ),
          ),
          'align-items-center g-4 gx-lg-5 mb-5',
        ),
        p.halves(
          p.block(
            p.heading(
              {
                over: 'Rest',
                title: 'And a chair for afterwards',
                text: 'Soft where you sit, firm where you need it, and covered in wool from the region.',
              },
              'h2',
            ),
          ),
          p.picture('lounge'),
          'align-items-center flex-md-row flex-column-reverse g-4 gx-lg-5',
        ),
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ title: 'Find what you are looking for' }),
        p.columns(
          picked.map(([name, title, words]) =>
            p.lines(
              '<div class="lc-block card h-100 border-0 shadow-sm rounded-4 overflow-hidden">',
              p.cover(name, '4x3', 'rounded-0'),
              `<div class="card-body p-4">\n${feature(title, words)}\n</div>`,
              '</div>',
            ),
          ),
        ),
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({
          over: 'All in one place',
          title: 'Less paper, more business',
          text: 'Six reasons for which companies like yours have changed over.',
        }),
        p.columns(
          illustrated.map(([name, title, words]) =>
            p.card(
              p.lines(
                p.block(p.illustration(name, '10vh')),
                p.block(
                  p.lines(
                    `<h5 class="fw-bold" editable="inline">${title}</h5>`,
                    `<p class="text-muted" editable="inline">${words}</p>`,
                  ),
                ),
                p.block(p.button('Read more', 'outline-primary')),
              ),
              'border-0 shadow text-center',
            ),
          ),
          'row-cols-1 row-cols-md-2 row-cols-lg-3 g-4',
        ),
      ),
    ),
    p.section(
      p.lines(
        '<div class="row align-items-center g-4 gx-lg-5" style="min-height: 80vh">',
        `<div class="col-md-6 col-lg-4">\n${rich('Know what is going on', 'Every message, order and payment of a customer stands in one list.')}\n${rich('Take it with you', 'What you see at your desk, you also see on the road.')}\n</div>`,
        `<div class="col-lg-4 order-first order-lg-0 text-center">\n${p.picture('devices')}\n</div>`,
        `<div class="col-md-6 col-lg-4">\n${rich('Work as a team', 'Hand a task over with a word, and nobody has to ask twice.')}\n${rich('Begin within a day', 'We bring your data along, so that you can go on where you are.')}\n</div>`,
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ title: 'A year in four figures', text: 'Thank you to everybody who has been part of it.' }),
        '<div class="row g-0 text-center">',
        p.each(
          counted,
          ([name, figure, words, color]) =>
            `<div class="col-sm-6 col-lg-3 bg-${color} text-light" style="padding: 60px 1rem; background-image: linear-gradient(rgba(16, 32, 48, .38), rgba(16, 32, 48, .38))">\n${p.lines(
              p.block(p.illustration(name)),
              p.block(`<p class="display-5 fw-bold mb-0" editable="inline">${figure}</p>`),
              '<hr class="mx-auto border-2 opacity-75" style="width: 3rem">',
              p.block(`<p class="mb-0" editable="inline">${words}</p>`),
            )}\n</div>`,
        ),
        '</div>',
      ),
    ),
  ],
)
