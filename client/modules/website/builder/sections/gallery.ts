/*
 * Creates five picture galleries as strings and exports them through p.named: an even grid, one
 * large picture with four small ones, captioned works, a strip without gaps, and a mixed wall. The
 * pictures are chosen by name, and the column classes around them decide how they share the row.
 */
import * as p from './parts'

/**
 * The first cell has to be a picture name that p.cover accepts, which as const lets the compiler
 * check.
 */
const captioned = [
  ['lounge', 'A corner to read in', 'Private home, Cairo'],
  ['workspace', 'A desk with a view', 'Studio, Alexandria'],
  ['table', 'Room for everybody', 'Law office, Giza'],
] as const

/**
 * Without a ratio the shape is left to p.cover, as in the last row of the mixed wall.
 */
const tile = (name: p.Picture, width: string, ratio?: string) =>
  `<div class="${width}">\n${p.cover(name, ratio)}\n</div>`

/**
 * The first grid wraps p.cover in an arrow function, because map would otherwise hand it the index
 * as the ratio. In the mixed wall the vases picture has to be as high as its wide neighbor, so its
 * box takes h-100 and the 56% serves as its own height when the columns are stacked. The replace
 * puts object-fit into the first tag of p.picture by way of its first closing bracket, so no such
 * sign may come earlier, for instance in an attribute.
 */
export default p.named(
  'Gallery',
  [1, 2, 3, 4, 5],
  [
    p.section(
      p.lines(
        p.titleBlock({ title: 'A look around', text: 'Some of the rooms that we were allowed to furnish.' }),
        p.columns(
          (['workspace', 'lounge', 'shelf', 'table', 'coffee', 'vases'] as const).map(name => p.cover(name)),
          'row-cols-2 row-cols-lg-3 g-3',
        ),
      ),
    ),
    p.section(
      p.lines(
        '<div class="row g-3">',
        `<div class="col-lg-6">\n${p.cover('arches', '1x1')}\n</div>`,
        '<div class="col-lg-6">',
        `<div class="row g-3">\n${p.each(['vases', 'details', 'coffee', 'lounge'] as const, name => tile(name, 'col-6', '1x1'))}\n</div>`,
        '</div>',
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ over: 'Our work', title: 'Rooms with a story' }),
        p.columns(
          captioned.map(([name, title, place]) =>
            p.lines(
              '<div class="lc-block">',
              p.cover(name, '1x1'),
              `<h3 class="h5 fw-bold mt-3 mb-0" editable="inline">${title}</h3>`,
              `<p class="text-muted mb-0" editable="inline">${place}</p>`,
              '</div>',
            ),
          ),
        ),
      ),
      { classes: 'bg-light' },
    ),
    p.lines(
      '<section class="container-fluid p-0">',
      `<div class="row g-0">\n${p.each(['parcels', 'details', 'table', 'shelf'] as const, name => `<div class="col-6 col-lg-3">\n${p.cover(name, '1x1', 'rounded-0')}\n</div>`)}\n</div>`,
      '</section>',
    ),
    p.section(
      p.lines(
        '<div class="row align-items-end g-4 mb-4">',
        `<div class="col-md-8">\n${p.block(p.heading({ title: 'Seen in our showroom', text: 'Come by and try everything out.' }))}\n</div>`,
        `<div class="col-md-4 text-md-end">\n${p.block(p.button('All pictures', 'outline-primary'))}\n</div>`,
        '</div>',
        '<div class="row g-3">',
        tile('table', 'col-md-8', '16x9'),
        `<div class="col-md-4">\n<div class="ratio h-100 overflow-hidden rounded-4" style="--bs-aspect-ratio: 56%">\n${p.picture('vases', '').replace('>', ' style="object-fit: cover">')}\n</div>\n</div>`,
        tile('coffee', 'col-6 col-md-4'),
        tile('lounge', 'col-6 col-md-4'),
        tile('parcels', 'col-12 col-md-4'),
        '</div>',
      ),
    ),
  ],
)
