/*
 * Builds five preset sections that show prices, as finished strings of markup, at the moment the
 * module is loaded. Four of them draw on the same list of plans and differ only in layout; the one
 * with a single price brings its own words and amount. The pieces come from `./parts`, and `named`
 * finally joins each markup with the number at the same position. The layouts pick and highlight
 * plans by their position in the list, so its order is part of the design.
 */
import * as p from './parts'

/**
 * Name, monthly amount, a sentence and the list of what is included. The positions matter: the
 * first section shows the first three plans, the one with two plans takes the second and third,
 * and the last one highlights the third. The first entry of each list has to be about the number
 * of users, because one section prints it in small letters beside the name: "Up to ten users"
 * becomes "up to ten users".
 */
const plans = [
  ['Start', '19', 'For one person who wants to try it out', ['One user', '100 orders a month', 'Answers by email']],
  [
    'Team',
    '49',
    'For small teams that sell every day',
    ['Up to ten users', 'As many orders as you like', 'Answers within an hour'],
  ],
  [
    'Company',
    '99',
    'For companies with several branches',
    ['Up to fifty users', 'Several warehouses', 'A contact of your own'],
  ],
  [
    'Group',
    '249',
    'For everybody who has grown beyond that',
    ['As many users as you like', 'All companies in one view', 'Training for your people'],
  ],
] as const
/**
 * A union of the four exact tuples, so a parameter of this type can be taken apart by position.
 * Its lists are read-only, which `checks` and `each` accept.
 */
type Plan = (typeof plans)[number]

/**
 * The first dollar sign is printed and the second one opens the placeholder. `per` follows without
 * a space and has to bring its own: `49` and ` a month` give "$49 a month", `79` and `/month` give
 * "$79/month".
 */
const price = (amount: string, per: string, classes = '') =>
  `<p class="display-4 fw-bold mb-3 ${classes}" editable="inline">$${amount}<small class="fs-6 fw-normal">${per}</small></p>`

/**
 * Made to be passed straight to `map`, which supplies the index. The name `words` means the
 * sentence of the plan here and hides the constant of the same name below.
 */
const planCard = ([name, amount, words, items]: Plan, index: number) => {
  // The second plan, Team, stands on the primary colour. Its sentence, its button and its check
  // marks therefore need light variants, or they would hardly be seen.
  const best = index === 1
  // `checks` has no parameter for the colour of its icons, so the class is exchanged in its
  // finished markup. For the other plans the class is replaced by itself, which changes nothing.
  return p.card(
    p.lines(
      p.block(
        p.lines(
          `<h3 class="h4 fw-bold" editable="inline">${name}</h3>`,
          `<p class="${best ? 'text-white' : 'text-muted'}" editable="inline">${words}</p>`,
          price(amount, ' a month'),
        ),
      ),
      p.block(p.button('Choose this', best ? 'light' : 'outline-primary', 'w-100'), 'mb-4'),
      p.block(p.checks(items).replaceAll('text-success', best ? 'text-white' : 'text-success')),
    ),
    best ? 'border-0 shadow text-bg-primary' : 'border-0 shadow-sm',
  )
}

/**
 * The title of the four sections that list plans.
 */
const words = { over: 'Pricing', title: 'Pay for what you need', text: 'Change or cancel it whenever you like.' }
/**
 * The five sections share this id, so a link to `#pricing-section` finds its target whichever of
 * them was inserted.
 */
const id = 'pricing-section'

/**
 * Numbers and markups belong together by position, and there is no 2: the second markup is called
 * "Pricing 3" and the last one "Pricing 6". A new section needs an entry in both lists; without a
 * number its name would end in "undefined". In the section with two plans, `index` counts within
 * that pair and not within `plans`, so 0 is Team with the grey ground and 1 is Company with the
 * shadow.
 */
export default p.named(
  'Pricing',
  [1, 3, 4, 5, 6],
  [
    p.section(
      p.lines(
        p.titleBlock(words),
        p.columns(plans.slice(0, 3).map(planCard), 'row-cols-1 row-cols-lg-3 g-4 justify-content-center'),
      ),
      { id, classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        '<div class="card border-0 shadow rounded-4 overflow-hidden">',
        '<div class="row g-0">',
        `<div class="col-lg-8 p-4 p-lg-5">\n${p.block(p.heading({ title: 'One price for everything', text: 'No plans to compare and nothing to pay on top.' }, 'h2'), 'mb-4')}\n${p.block(p.columns([p.checks(['All functions', 'All your people', 'All your branches']), p.checks(['Updates every month', 'Your data at any time', 'Help on six days a week'])], 'row-cols-1 row-cols-sm-2 gx-4'))}\n</div>`,
        `<div class="col-lg-4 p-4 p-lg-5 text-bg-primary text-center d-flex flex-column justify-content-center">\n${p.block(price('79', '/month'))}\n${p.block(p.button('Begin today', 'light', 'btn-lg'))}\n</div>`,
        '</div>',
        '</div>',
      ),
      { id },
    ),
    p.section(
      p.lines(
        p.titleBlock(words),
        p.columns(
          plans.map(([name, amount, text, items]) =>
            p.lines(
              '<div class="h-100 border rounded-4 p-4 text-center">',
              p.block(
                p.lines(
                  `<h3 class="h4 fw-bold" editable="inline">${name}</h3>`,
                  `<p class="lead fw-normal fs-6 text-muted" editable="inline">${text}</p>`,
                  `<p class="mb-3"><span class="fs-4 align-top" editable="inline">$</span><span class="display-4 fw-bold" editable="inline">${amount}</span></p>`,
                ),
              ),
              p.block(p.button('Choose this', 'outline-primary'), 'mb-3'),
              p.each(items, item => p.block(`<p class="mb-0" editable="inline">${item}</p>`, 'border-bottom py-2')),
              '</div>',
            ),
          ),
          'row-cols-1 row-cols-sm-2 row-cols-xl-4 g-4',
        ),
      ),
      { id },
    ),
    p.section(
      p.lines(
        p.titleBlock(words),
        '<div class="row g-4 justify-content-center">',
        p.each(
          [plans[1], plans[2]],
          ([name, amount, text, [users]], index) =>
            `<div class="col-md-6 col-lg-5">\n<div class="h-100 rounded-4 p-4 p-lg-5 ${index ? 'shadow-lg' : 'bg-light'}">\n${p.lines(
              p.block(
                `<h3 class="h4 fw-bold" editable="inline">${name} <em class="fs-6 fw-normal text-muted">${users.toLowerCase()}</em></h3>`,
              ),
              p.block(price(amount, '/month')),
              p.block(
                `<p class="text-muted" editable="inline">${text}, with everything that you need from the first day on.</p>`,
              ),
              p.block(p.button('Choose this', 'outline-primary')),
            )}\n</div>\n</div>`,
        ),
        '</div>',
      ),
      { id },
    ),
    p.section(
      p.lines(
        p.titleBlock(words),
        p.columns(
          plans.map(([name, amount, , items], index) =>
            p.lines(
              '<div class="card h-100 rounded-4 shadow-sm text-center overflow-hidden">',
              `<div class="card-header py-3 ${index === 2 ? 'text-bg-primary' : ''}">\n${p.block(`<h3 class="h5 fw-bold mb-0" editable="inline">${name}</h3>`)}\n</div>`,
              '<div class="card-body d-flex flex-column p-4">',
              p.block(price(amount, '/mo')),
              p.block(
                `<ul class="list-unstyled">\n${p.each(items, item => `<li class="mb-2" editable="inline">${item}</li>`)}\n</ul>`,
                'mb-3',
              ),
              p.block(p.button('Choose this', index === 2 ? 'primary' : 'outline-primary', 'btn-lg w-100'), 'mt-auto'),
              '</div>',
              '</div>',
            ),
          ),
          'row-cols-1 row-cols-sm-2 row-cols-xl-4 g-4',
        ),
      ),
      { id },
    ),
  ],
)
