/*
 * Turns one table of questions into four section layouts: a ruled list, a plain grid, a list
 * beside a contact column, and cards. All four go through answered, so the markup of a question is
 * the same everywhere, and only the wrapper and the number of rows differ.
 */
import * as p from './parts'

/**
 * Order matters here, because two of the layouts take only the beginning of the table: the first
 * shows rows one to four, the third rows one to five. The last question therefore appears only in
 * the two grids.
 */
const questions = [
  [
    'How long does delivery take?',
    'Two working days within the city and up to five elsewhere. You get a message as soon as your parcel leaves us.',
  ],
  ['Can I send something back?', 'Yes, within thirty days and for any reason. We come and collect it.'],
  ['How can I pay?', 'By card, by bank transfer, or in cash when the goods arrive.'],
  ['Do you also put things up?', 'We do, for every order above 200. You only have to show us the room.'],
  ['Is there a guarantee?', 'Five years on everything that we make, and a year on lamps and cables.'],
  ['Do companies get better prices?', 'From ten pieces on. Write to us, and you get an offer on the same day.'],
] as const

/**
 * Returns the pair without a wrapper, so that the caller can choose between a ruled block, a plain
 * block and a card.
 */
const answered = ([question, answer]: (typeof questions)[number]) =>
  p.lines(
    `<h3 class="h5 fw-bold" editable="inline">${question}</h3>`,
    `<p class="text-muted mb-0" editable="inline">${answer}</p>`,
  )
/**
 * The line is drawn below each entry, the last one included, so a list also ends with a rule.
 */
const ruled = (entry: (typeof questions)[number]) => p.block(answered(entry), 'border-bottom py-4')

/**
 * The two grids show all six rows, which fill two columns with three lines and three columns with
 * two. Another count would leave a gap in the last line.
 */
export default p.named(
  'Faq',
  [1, 2, 3, 4],
  [
    p.section(
      p.lines(
        p.titleBlock({ title: 'Good to know', text: 'What we are asked most often.' }),
        `<div class="mx-auto" style="max-width: 46rem">\n${p.each(questions.slice(0, 4), ruled)}\n</div>`,
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ over: 'Questions and answers', title: 'Perhaps you wonder' }),
        p.columns(
          questions.map(entry => p.block(answered(entry))),
          'row-cols-1 row-cols-md-2 g-4 g-lg-5',
        ),
      ),
      { classes: 'bg-light overflow-hidden' },
    ),
    p.section(
      p.lines(
        '<div class="row g-4 gx-lg-5">',
        '<div class="col-lg-4">',
        p.block(
          p.heading({ title: 'How can we help?', text: 'If your question is missing here, simply call us.' }),
          'mb-4',
        ),
        p.block(p.button('+20 2 0000 0000', 'outline-primary')),
        '</div>',
        `<div class="col-lg-8">\n${p.each(questions.slice(0, 5), ruled)}\n</div>`,
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ title: 'Before you order' }),
        p.columns(
          questions.map(entry => p.card(p.block(answered(entry)))),
          'row-cols-1 row-cols-md-2 row-cols-lg-3 g-4',
        ),
      ),
      { classes: 'bg-light' },
    ),
  ],
)
