/*
 * Builds the markup of fourteen page sections as plain strings while the module loads, and exports
 * them through p.named under the name Content. The wording that repeats or comes in rows sits in
 * constant tables at the top. The sections map those rows through text, small and the helpers of
 * parts, and p.section puts the outer wrapper around each result. Because the export is evaluated
 * at import time, the tables and helpers have to stay above it. Nothing is computed per visitor,
 * so a changed table shows up only after the module is loaded again.
 */
import * as p from './parts'

/**
 * The class attribute is written only when there is something to put in it. With classes left
 * empty the && yields the empty string, so text('Hi') gives <p editable="inline">Hi</p>, while
 * text('Hi', 'lead') gives <p class="lead" editable="inline">Hi</p>. The words go in unchanged,
 * which means that they are HTML and not plain text.
 */
const text = (words: string, classes = '') => `<p${classes && ` class="${classes}"`} editable="inline">${words}</p>`
/**
 * The element is an h3, so that it sits below the title of its section in the outline, while the
 * h5 class only makes it look smaller. The mb-0 takes away the bottom margin of the paragraph,
 * because the block or column around it already sets the distance. The values, the steps and the
 * timeline share this pair, so a change of style here reaches all three.
 */
const small = (title: string, words: string) =>
  p.lines(`<h3 class="h5 fw-bold" editable="inline">${title}</h3>`, text(words, 'text-muted mb-0'))

/**
 * The second text is used twice, beside the first one in the opening section and again under the
 * workshop title, so an edit has to read well in both places. It also speaks of a team of twenty,
 * which the figures below repeat as a number of their own. Nothing links the two, so they have to
 * be changed together.
 */
const story = {
  first:
    'It began with a table. Nobody had made the one that we were looking for, so we built it ourselves, in a garage and on weekends.',
  second:
    'Today we are a team of twenty. What has stayed is the question with which every piece begins: would we want it at home?',
}

/**
 * The order of the rows is what the visitor reads as the order of the work, since the number in
 * the circle is the index plus one: the first row has index 0 and shows 1, the last has index 2
 * and shows 3. A row that is moved is renumbered by itself. A row that is added is numbered too,
 * but the title above the columns says three steps as fixed text and would have to follow.
 */
const steps = [
  ['Tell us what you need', 'A call of ten minutes is enough. We listen, ask, and write down what matters to you.'],
  ['See it before you buy it', 'Within three days you get a plan with pictures, measures and a fixed price.'],
  ['Lean back', 'We deliver, put everything together, and take the boxes with us.'],
] as const

/**
 * Rows run from the oldest to the newest and are printed in just that order, without sorting. The
 * first cell is only a label, which is why a word like Today can stand where the others have a
 * year. The heading beside the list promises four sentences, so it needs a new text when a row
 * comes or goes.
 */
const years = [
  ['2012', 'The first table', 'It still stands in our kitchen, with all its scratches.'],
  ['2016', 'A workshop of our own', 'Room for eight people and the smell of fresh wood.'],
  ['2020', 'Into other cities', 'Three showrooms, where you can sit on everything.'],
  ['Today', 'A family of products', 'More than two hundred pieces that go with each other.'],
] as const

/**
 * Four rows fit the grid of their section, row-cols-2 row-cols-lg-4: two rows of two on small
 * screens and a single row from the lg width up. A fifth would stand alone in a line of its own.
 * The figures are strings because they carry separators, signs and units, and nothing calculates
 * with them.
 */
const figures = [
  ['1,200', 'rooms planned'],
  ['98 %', 'would recommend us'],
  ['20', 'people in our team'],
  ['5 years', 'of guarantee'],
] as const

/**
 * The first cell is a name for p.icon, and as const keeps it a literal type such as 'pin' where a
 * plain array would widen it to string. The last cell is printed with text-break, so that a long
 * mail address wraps inside its narrow column and does not push the layout apart. The footer holds
 * its own copy of the address, phone and mail, so a change here does not reach it.
 */
const contacts = [
  ['pin', 'Address', '12 Garden Street, Cairo'],
  ['phone', 'Phone', '+20 2 0000 0000'],
  ['mail', 'Email', 'hello@example.com'],
  ['clock', 'Open', 'Sunday to Thursday, 9 to 17'],
] as const

/**
 * Both lists have fourteen entries, but the numbers leave out 3, so by position the third section
 * stands beside 4 and the last beside 15. Sections that write their own rows open and close the
 * div tags as separate strings, which have to stay balanced. The card under the table picture is
 * pulled up by 3rem, and position-relative keeps it painted above the picture that it overlaps.
 * The closing quote takes portrait, name and role from the same key, so all three have to be
 * switched together.
 */
export default p.named(
  'Content',
  [1, 2, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15],
  [
    p.section(
      p.halves(
        p.block(p.heading({ over: 'About us', title: 'Good furniture begins with a good question' })),
        p.block(p.lines(text(story.first, 'lead fw-normal'), text(story.second, 'text-muted mb-0'))),
        'g-4 gx-lg-5',
      ),
    ),
    p.section(
      p.halves(
        p.picture('shelf', 'rounded-4 shadow-sm'),
        p.lines(
          p.block(
            p.heading({ title: 'Everything in its place', text: 'Shelves that grow with what you put on them.' }),
            'mb-4',
          ),
          p.block(
            p.checks(['Made of solid oak', 'Put up without a single screw in sight', 'Extended whenever you like']),
          ),
        ),
      ),
    ),
    p.section(
      p.halves(
        p.lines(
          p.block(
            p.lines(
              p.heading({ over: 'Our workshop', title: 'Made by people, not in a hurry' }),
              text(story.second, 'text-muted'),
            ),
            'mb-4',
          ),
          p.block(p.button('Meet the team', 'outline-primary')),
        ),
        p.picture('details', 'rounded-4 shadow-sm'),
      ),
      { classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        '<div class="mx-auto" style="max-width: 44rem">',
        p.block(
          p.heading({
            title: 'How a room becomes a good room',
            text: 'Five things that we have learned in twelve years.',
          }),
          'mb-4',
        ),
        p.block(
          p.lines(
            text(
              'Light comes first. Where it falls in the morning, people want to sit, and where it is missing, no color will help.',
            ),
            text('Then comes quiet. A carpet, a curtain and a full shelf do more for a conversation than any wall.'),
          ),
        ),
        '<div class="lc-block border-start border-4 border-primary ps-4 my-4">',
        '<p class="fs-4 mb-0" editable="inline">The best room is the one that you do not notice, because you are busy with what you love.</p>',
        '</div>',
        p.block(text('The rest is up to you. A room is never finished, and that is the nice thing about it.', 'mb-0')),
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ title: 'What we care about' }),
        p.columns([
          p.block(small('Honest materials', 'Wood is wood and steel is steel. We tell you where both come from.')),
          p.block(
            small('Fair prices', 'What a piece costs is written next to it, with delivery and without surprises.'),
          ),
          p.block(
            small('A long life', 'Every part can be replaced, also in ten years. We keep the plans of all our pieces.'),
          ),
        ]),
      ),
    ),
    p.section(
      p.lines(
        p.cover('table', '21x9', 'rounded-4'),
        '<div class="row justify-content-center">',
        '<div class="col-11 col-lg-8" style="margin-top: -3rem">',
        '<div class="lc-block card position-relative border-0 shadow rounded-4">',
        `<div class="card-body p-4 p-lg-5 text-center">\n${p.heading({ title: 'Where everybody has a seat', text: 'A round table has no head, and so the best idea wins.' }, 'h2')}\n</div>`,
        '</div>',
        '</div>',
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        '<div class="row align-items-center g-4 gx-lg-5">',
        `<div class="col-6 col-lg-3">\n${p.cover('vases', '1x1')}\n</div>`,
        `<div class="col-6 col-lg-3 mt-lg-5">\n${p.cover('coffee', '1x1')}\n</div>`,
        '<div class="col-lg-6">',
        p.block(
          p.lines(
            p.heading({ over: 'New in spring', title: 'Warm colors for cool mornings' }),
            text(
              'Three colors of clay, a deep blue, and a yellow that wakes you up before the coffee does.',
              'text-muted',
            ),
          ),
          'mb-3',
        ),
        p.block('<a class="fw-bold" href="#">See the collection</a>'),
        '</div>',
        '</div>',
      ),
      { classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        p.titleBlock({ over: 'How it works', title: 'Three steps to your new room' }),
        p.columns(
          steps.map(([title, words], index) =>
            p.block(
              p.lines(
                `<span class="d-inline-flex align-items-center justify-content-center rounded-circle text-bg-primary fs-4 fw-bold mb-3" style="width: 3.5rem; height: 3.5rem">${index + 1}</span>`,
                small(title, words),
              ),
            ),
          ),
        ),
      ),
    ),
    p.section(
      p.lines(
        '<div class="row g-4 gx-lg-5">',
        `<div class="col-lg-4">\n${p.block(p.heading({ title: 'Our story', text: 'Twelve years in four sentences.' }))}\n</div>`,
        '<div class="col-lg-8">',
        p.each(
          years,
          ([year, title, words]) =>
            `<div class="lc-block border-start border-3 border-primary ps-4 pb-4">\n<p class="text-primary fw-bold mb-1" editable="inline">${year}</p>\n${small(title, words)}\n</div>`,
        ),
        '</div>',
        '</div>',
      ),
    ),
    p.section(
      p.columns(
        figures.map(([figure, words]) =>
          p.block(
            p.lines(
              `<p class="display-5 fw-bold mb-0" editable="inline">${figure}</p>`,
              `<p class="mb-0" editable="inline">${words}</p>`,
            ),
            'text-center',
          ),
        ),
        'row-cols-2 row-cols-lg-4 g-4',
      ),
      { classes: 'text-bg-primary' },
    ),
    p.section(
      p.lines(
        '<div class="row">',
        '<div class="col-md-9 col-lg-6">',
        '<div class="lc-block card border-0 shadow rounded-4">',
        `<div class="card-body p-4 p-lg-5">\n${p.heading({ title: 'Come and see us', text: 'Our showroom is open six days a week, and the coffee is on us.' }, 'h2')}\n${p.button('Plan your visit')}\n</div>`,
        '</div>',
        '</div>',
        '</div>',
      ),
      { style: `background: url('/assets/modules/dpb/arches.jpg') center / cover no-repeat` },
    ),
    p.section(
      p.lines(
        p.titleBlock({ title: 'For one desk or for a hundred' }),
        p.columns(
          [
            p.card(
              p.lines(
                p.block(
                  p.heading({ title: 'At home', text: 'A corner to work in, which nobody sees after work.' }, 'h3'),
                  'mb-3',
                ),
                p.block(p.checks(['Advice by video call', 'Delivery within a week', 'Thirty days to try it'])),
              ),
            ),
            p.card(
              p.lines(
                p.block(
                  p.heading(
                    { title: 'At the office', text: 'One contact, from the first drawing to the last chair.' },
                    'h3',
                  ),
                  'mb-3',
                ),
                p.block(
                  p.checks(['A plan of your rooms', 'Put up outside of your working hours', 'Prices for companies']),
                ),
              ),
            ),
          ],
          'row-cols-1 row-cols-md-2 g-4',
        ),
      ),
      { classes: 'bg-light' },
    ),
    p.section(
      p.halves(
        p.lines(
          p.block(p.heading({ title: 'We are easy to find', text: 'Call, write, or simply come by.' }), 'mb-4'),
          p.columns(
            contacts.map(([icon, title, words]) =>
              p.lines(
                '<div class="lc-block d-flex gap-3">',
                p.icon(icon, 'text-primary', '.3rem'),
                `<div>\n<p class="fw-bold mb-0" editable="inline">${title}</p>\n<p class="text-muted text-break mb-0" editable="inline">${words}</p>\n</div>`,
                '</div>',
              ),
            ),
            'row-cols-1 row-cols-lg-2 g-4',
          ),
        ),
        p.picture('city'),
      ),
    ),
    p.section(
      p.lines(
        '<div class="row align-items-center justify-content-center g-4 gx-lg-5">',
        `<div class="col-8 col-sm-6 col-md-4">\n${p.portrait('amir', 400, 'rounded-4')}\n</div>`,
        '<div class="col-md-8">',
        p.block(
          '<p class="display-6 fw-normal" editable="inline">We build what we would want to keep for the rest of our lives.</p>',
          'mb-3',
        ),
        p.block(
          p.lines(
            `<p class="fw-bold mb-0" editable="inline">${p.nameOf('amir')}</p>`,
            `<p class="text-muted mb-0" editable="inline">${p.roleOf('amir')}</p>`,
          ),
        ),
        '</div>',
        '</div>',
      ),
    ),
  ],
)
