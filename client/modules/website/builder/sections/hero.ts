/*
 * Assembles eight opening sections for a page, each a large headline with one or two buttons and
 * mostly a picture, a photo background or a video. In seven of them headline makes the texts, rich
 * wraps them as one editable block, and p.section or a handwritten section element goes around the
 * whole. The strings are finished at import and handed to p.named together with their numbers.
 */
import * as p from './parts'

/**
 * The tone colors only the lead text, while the h1 takes the color of its section. The default
 * gray is meant for light grounds, so the sections on a photo or a strong color pass text-white or
 * opacity-75 in its place.
 */
const headline = (title: string, text: string, tone = 'text-muted') =>
  p.lines(
    `<h1 class="display-4 fw-bold" editable="inline">${title}</h1>`,
    `<p class="lead fw-normal ${tone} mb-4" editable="inline">${text}</p>`,
  )
/**
 * The space before the extra classes is part of the inner template, so an empty value leaves
 * exactly class="lc-block" with nothing trailing.
 */
const rich = (content: string, classes = '') =>
  `<div class="lc-block${classes && ` ${classes}`}">\n<div editable="rich">\n${content}\n</div>\n</div>`

/**
 * Three rows match row-cols-sm-3 in the last section, where they stand side by side from sm up and
 * below each other on a phone.
 */
const figures = [
  ['1,200', 'happy customers'],
  ['48 h', 'from order to door'],
  ['12 years', 'of experience'],
] as const

/**
 * Where p.buttons gets undefined as its third argument, it only holds the place of the colors, so
 * that the alignment can be given as the fourth. The half with the arches has no content, so
 * without its min-height it would collapse to nothing once the columns are stacked. The video
 * comes first in the markup, which puts it on top on phones, and order-md-2 moves it to the right
 * from md up. It has to stay muted, since browsers commonly refuse to start a video with sound by
 * themselves, and playsinline keeps phones from opening it in full screen.
 */
export default p.named(
  'Hero',
  [1, 2, 3, 4, 5, 6, 7, 8],
  [
    p.section(
      p.halves(
        p.lines(
          rich(
            headline(
              'A workplace that people like to come to',
              'Furniture and light for offices of every size, planned with you and built to last.',
            ),
          ),
          p.buttons('See our products', 'Talk to us'),
        ),
        p.picture('workspace', 'rounded-4 shadow'),
      ),
    ),
    p.section(
      p.lines(
        `<div class="mx-auto text-center" style="max-width: 46rem">`,
        rich(headline('Make yourself at home', 'Chairs, lamps and tables that belong together, whatever the room.')),
        p.buttons('Shop the collection', 'Visit our showroom', undefined, 'justify-content-center'),
        '</div>',
        `<div class="mt-5">\n${p.cover('lounge', '21x9', 'rounded-4 shadow')}\n</div>`,
      ),
      { classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        `<div class="d-flex flex-column justify-content-center text-center mx-auto" style="min-height: 60vh; max-width: 46rem">`,
        rich(
          headline(
            'Right around the corner, all over the city',
            'Order before noon and we deliver on the same day.',
            'text-white',
          ),
        ),
        p.buttons('Order now', 'Where we deliver', ['light', 'outline-light'], 'justify-content-center'),
        '</div>',
      ),
      { classes: 'text-white', style: p.behind('city', 62) },
    ),
    p.section(
      p.halves(
        p.lines(
          rich(
            headline(
              'Packed today, there tomorrow',
              'We store, pack and send your goods, so that you can look after your customers.',
              'text-white',
            ),
          ),
          p.buttons('Get an offer', 'How it works', ['light', 'outline-light']),
        ),
        p.picture('parcels', 'rounded-4 shadow'),
      ),
      { classes: 'text-bg-primary' },
    ),
    p.section(
      p.lines(
        '<div class="row align-items-center g-4 gx-lg-5">',
        '<div class="col-lg-5">',
        rich(
          headline(
            'Small things that change a room',
            'Every piece is made by hand, in numbers so small that it stays something special.',
          ),
        ),
        p.buttons('Discover them', 'Our workshop'),
        '</div>',
        '<div class="col-lg-7">',
        '<div class="row g-3">',
        `<div class="col-7">\n${p.cover('vases', '1x1')}\n</div>`,
        `<div class="col-5 d-flex flex-column justify-content-between gap-3">\n${p.cover('shelf', '1x1')}\n${p.cover('coffee', '4x3')}\n</div>`,
        '</div>',
        '</div>',
        '</div>',
      ),
    ),
    p.lines(
      '<section class="container-fluid p-0">',
      '<div class="row g-0 align-items-stretch">',
      `<div class="col-md-6" style="min-height: 22rem; background: url('/assets/modules/dpb/arches.jpg') center / cover no-repeat"></div>`,
      '<div class="col-md-6 d-flex align-items-center bg-light">',
      '<div class="p-4 p-lg-5 my-lg-5">',
      rich(headline('Space for clear thoughts', 'We plan rooms in which the next good idea is never far away.')),
      p.block(p.button('Plan a room', 'primary', 'btn-lg')),
      '</div>',
      '</div>',
      '</div>',
      '</section>',
    ),
    p.lines(
      '<section class="container-fluid p-0">',
      '<div class="row g-0">',
      '<div class="col-md-6 order-md-2">',
      '<div class="lc-block card border-0 rounded-0 h-100 overflow-hidden" lc-helper="video-bg" style="min-height: 24rem">',
      `<video class="position-absolute top-0 start-0 w-100 h-100" style="object-fit: cover" autoplay loop muted playsinline width="960" height="540" poster="/assets/modules/dpb/shapes.jpg">`,
      '<source src="/assets/modules/dpb/shapes.mp4" type="video/mp4">',
      '</video>',
      '</div>',
      '</div>',
      '<div class="col-md-6 d-flex flex-column justify-content-center text-center" style="padding: 10vw">',
      p.lines(
        '<div class="lc-block mb-4">',
        '<div editable="rich">',
        '<h1 class="fw-bold">Always in motion</h1>',
        '<p class="lead fw-normal text-muted">What we make today is never quite what we made yesterday.</p>',
        '</div>',
        '</div>',
      ),
      p.block(p.button('See what is new', 'primary', 'btn-lg')),
      '</div>',
      '</div>',
      '</section>',
    ),
    p.section(
      p.lines(
        '<div class="mx-auto text-center" style="max-width: 46rem">',
        rich(
          headline(
            'One place for all of your business',
            'Orders, stock and invoices in one view, from the first call to the last payment.',
            'opacity-75',
          ),
        ),
        p.buttons('Try it for free', 'Watch the tour', ['primary', 'outline-light'], 'justify-content-center'),
        '</div>',
        '<div class="row row-cols-1 row-cols-sm-3 g-4 mt-5 text-center">',
        p.each(
          figures,
          ([figure, text]) =>
            `<div class="col">\n<div class="lc-block border-top border-secondary pt-4">\n<p class="display-6 fw-bold mb-0" editable="inline">${figure}</p>\n<p class="opacity-75 mb-0" editable="inline">${text}</p>\n</div>\n</div>`,
        ),
        '</div>',
      ),
      { classes: 'text-bg-dark' },
    ),
  ],
)
