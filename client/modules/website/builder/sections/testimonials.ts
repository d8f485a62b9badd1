/*
 * Builds nine preset sections with the words of customers, as strings of markup, when the module
 * is loaded. The first shows only logos; the others draw on one record of quotes, whose keys are
 * people from `./parts`. `quote` prints what a person said, and `signed` or `companyOf` tells for
 * which company, in place of the role that the same person has in the team sections.
 */
import * as p from './parts'

/**
 * The keys have to be keys of `people` too, because names and portraits are looked up by them.
 * Their order decides who appears where: the section with three cards takes the second to the
 * fourth.
 */
const quotes = {
  nora: 'They understood in ten minutes what others had not understood in a year.',
  daniel: 'Everything came on time, fitted at once, and looked better than on the drawing.',
  salma: 'Our customers now stay longer, and some of them ask where the chairs are from.',
  maya: 'I called because of a scratch. Two days later there was a new table top.',
  sam: 'The first order was a trial. By now we have furnished four branches together.',
  lina: 'Clear prices, friendly people, and nobody who wants to talk you into anything.',
}
/**
 * Narrower than `p.Person`: `amir` and `youssef` have no quote, so asking for one does not
 * compile.
 */
type Speaker = keyof typeof quotes
/**
 * In the order of the record, so `slice(1, 4)` below gives daniel, salma and maya.
 */
const speakers = Object.keys(quotes) as Speaker[]

/**
 * These are plain texts without a link to the logos in `./parts`. The last section pairs logos and
 * people by hand, `harbor` with `nora` and `fern` with `salma`, and has to agree with this list.
 */
const companyOf = (person: Speaker) =>
  ({ nora: 'Harbor', daniel: 'Lumen', salma: 'Fern', maya: 'Pebble', sam: 'Atlas', lina: 'Kite' })[person]

/**
 * The quotation marks are added here, so the texts above have none. The classes replace the
 * default margin: `fs-2` alone leaves no space below, while `fs-3 mb-4` keeps it.
 */
const quote = (person: Speaker, classes = 'mb-4') =>
  p.block(`<p class="${classes}" editable="inline">“${quotes[person]}”</p>`)
/**
 * Passes the company where `p.signature` would otherwise print the role, so daniel is signed with
 * "Lumen" and not with "Finance".
 */
const signed = (person: Speaker, classes = '') => p.signature(person, companyOf(person), classes)
/**
 * The list only supplies the count, its values are not used. The icons get no colour class of
 * their own, so they take the `text-warning` of the block, and `currentColor` fills them with it.
 * The string is made once and used in two sections.
 */
const stars = `<div class="lc-block text-warning mb-3">\n${p.each([1, 2, 3, 4, 5], () => p.icon('star', '', '.2rem', 'currentColor'))}\n</div>`

/**
 * Shared by the nine sections, so a link to `#testimonials-section` does not depend on which one
 * was chosen.
 */
const id = 'testimonials-section'

/**
 * The numbers skip 3, so the third markup is called "Testimonials 4". In that section `replace`
 * changes only the first `card-body`, which is the wrapper of the card, because it stands before
 * the content. It becomes a flexible column, and only there can the `mt-auto` of the signature
 * push it to the bottom, so that the signatures stand on one line though the quotes differ in
 * length.
 */
export default p.named(
  'Testimonials',
  [1, 2, 4, 5, 6, 7, 8, 9, 10],
  [
    p.section(
      p.lines(
        p.block('<h2 class="display-6 fw-bold" editable="inline">They trust us</h2>', 'text-center mb-5'),
        p.columns(
          p.companies.map(name => p.block(p.logo(name), 'text-center')),
          'row-cols-2 row-cols-sm-3 row-cols-xl-6 g-4',
        ),
      ),
      { id },
    ),
    p.section(
      p.lines(
        '<div class="mx-auto text-center" style="max-width: 46rem">',
        p.block(p.portrait('nora', 112), 'mb-4'),
        quote('nora', 'fs-2'),
        p.block(
          p.lines(
            `<p class="fw-bold mb-0" editable="inline">${p.nameOf('nora')}</p>`,
            `<p class="text-muted mb-0" editable="inline">${companyOf('nora')}</p>`,
          ),
        ),
        '</div>',
      ),
      { id, classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        p.titleBlock({ title: 'What our customers say' }),
        p.columns(
          speakers
            .slice(1, 4)
            .map(person =>
              p
                .card(p.lines(stars, quote(person), signed(person, 'mt-auto')), 'border-0 shadow-sm')
                .replace('card-body', 'card-body d-flex flex-column'),
            ),
        ),
      ),
      { id },
    ),
    p.section(p.halves(p.picture('lounge'), p.lines(quote('salma', 'fs-3 mb-4'), signed('salma'))), { id }),
    p.section(
      p.lines(
        '<div class="mx-auto" style="max-width: 52rem">',
        quote('sam', 'display-6 fw-normal mb-4'),
        signed('sam'),
        '</div>',
      ),
      { id, classes: 'text-bg-dark' },
    ),
    p.section(
      p.lines(
        p.titleBlock({ over: 'Kind words', title: 'Six out of many' }),
        p.columns(
          speakers.map(person =>
            p.lines(
              '<div class="border-start border-3 border-primary ps-4 h-100">',
              quote(person, 'mb-3'),
              signed(person),
              '</div>',
            ),
          ),
          'row-cols-1 row-cols-md-2 row-cols-lg-3 g-4 g-lg-5',
        ),
      ),
      { id, classes: 'overflow-hidden' },
    ),
    p.section(
      p.lines(
        '<div class="row align-items-center g-4 gx-lg-5">',
        `<div class="col-lg-4">\n${p.block(p.lines('<p class="display-2 fw-bold text-primary mb-0" editable="inline">4.9</p>', '<p class="text-muted" editable="inline">out of 5, by 860 customers</p>'))}\n${stars}\n</div>`,
        `<div class="col-lg-8">\n${p.columns([p.card(p.lines(quote('lina'), signed('lina'))), p.card(p.lines(quote('maya'), signed('maya')))], 'row-cols-1 row-cols-md-2 g-4')}\n</div>`,
        '</div>',
      ),
      { id, classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        '<div class="card border-0 shadow rounded-4 overflow-hidden">',
        '<div class="row g-0 align-items-center">',
        `<div class="col-md-5">\n${p.portrait('daniel', 400, 'w-100')}\n</div>`,
        `<div class="col-md-7 p-4 p-lg-5">\n${quote('daniel', 'fs-4 mb-4')}\n${p.block(p.lines(`<p class="fw-bold mb-0" editable="inline">${p.nameOf('daniel')}</p>`, `<p class="text-muted mb-0" editable="inline">${companyOf('daniel')}</p>`))}\n</div>`,
        '</div>',
        '</div>',
      ),
      { id },
    ),
    p.section(
      p.columns(
        (
          [
            ['harbor', 'nora'],
            ['fern', 'salma'],
          ] as const
        ).map(([company, person]) =>
          p.lines(
            '<div class="h-100 border rounded-4 p-4 p-lg-5">',
            p.block(p.logo(company, 96), 'mb-3'),
            quote(person, 'fs-5 mb-4'),
            signed(person),
            '</div>',
          ),
        ),
        'row-cols-1 row-cols-md-2 g-4',
      ),
      { id },
    ),
  ],
)
