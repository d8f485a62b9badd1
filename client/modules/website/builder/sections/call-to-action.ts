/*
 * Puts together six sections that ask the visitor to act, as markup built from the helpers in
 * `./parts` when the module loads. Five go through `section`; the fifth writes its own `<section>`
 * tag, because its background and minimum height belong in the style of the outermost element. The
 * test expects each section to be a single element that the cleaner leaves unchanged, so a second
 * root or an attribute that the cleaner drops makes it fail.
 */
import * as p from './parts'

/**
 * The list of numbers has one entry for each of the six sections, in the same order. `replace`
 * with a string changes only the first `mb-5` of the title block and does nothing, without an
 * error, if there is none, so it relies on what `titleBlock` writes. Inside `style="…"` the
 * `url()` needs single quotes, since a double quote would end the attribute.
 */
export default p.named(
  'Call To Action',
  [1, 2, 3, 4, 5, 6],
  [
    p.section(
      p.lines(
        p
          .titleBlock({
            title: 'Shall we begin?',
            text: 'Tell us about your room. You get a first plan within three days, and it costs nothing.',
          })
          .replace('mb-5', 'mb-4'),
        p.buttons('Send us a message', 'Call us', undefined, 'justify-content-center'),
      ),
      { classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        '<div class="text-bg-primary rounded-4 p-4 p-lg-5">',
        '<div class="row align-items-center g-4">',
        `<div class="col-lg-8">\n${p.block(p.heading({ title: 'Ten percent on your first order', text: 'Until the end of the month, on everything that we make.' }, 'h2', 'text-white'))}\n</div>`,
        `<div class="col-lg-4 text-lg-end">\n${p.block(p.button('Go to the shop', 'light', 'btn-lg'))}\n</div>`,
        '</div>',
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        '<div class="card border-0 shadow rounded-4 overflow-hidden">',
        '<div class="row g-0">',
        `<div class="col-md-6 p-4 p-lg-5">\n${p.block(p.heading({ over: 'Showroom', title: 'Have a seat', text: 'Some things have to be tried out. We have put up forty chairs for you.' }, 'h2'), 'mb-4')}\n${p.block(p.button('Plan your visit', 'primary', 'btn-lg'))}\n</div>`,
        `<div class="col-md-6" style="min-height: 18rem; background: url('/assets/modules/dpb/table.jpg') center / cover no-repeat"></div>`,
        '</div>',
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        p
          .titleBlock(
            {
              title: 'Your competitors are still sleeping',
              text: 'Try everything for thirty days. You need neither a card nor a contract.',
            },
            'opacity-75',
          )
          .replace('mb-5', 'mb-4'),
        p.buttons('Try it for free', 'Talk to sales', ['primary', 'outline-light'], 'justify-content-center'),
      ),
      { classes: 'text-bg-dark' },
    ),
    p.lines(
      `<section class="container-fluid d-flex align-items-center justify-content-center text-center text-white py-5" style="min-height: 60vh; ${p.behind('workspace', 64)}">`,
      '<div class="py-5" style="max-width: 44rem">',
      p.block('<h2 class="display-5 fw-bold" editable="inline">Your next office is closer than you think</h2>', 'mb-3'),
      p.block(
        '<p class="lead fw-normal" editable="inline">We plan, deliver and put up, while you go on working.</p>',
        'mb-4',
      ),
      p.block(p.button('Get your plan', 'primary', 'btn-lg')),
      '</div>',
      '</section>',
    ),
    p.section(
      p.lines(
        '<div class="border rounded-4 p-4 p-lg-5">',
        '<div class="row align-items-center g-4 text-center text-md-start">',
        `<div class="col-md-auto">\n${p.illustration('chat', '7rem', '')}\n</div>`,
        `<div class="col-md">\n${p.block(p.heading({ title: 'Any questions left?', text: 'Our team answers within minutes, also on Saturdays.' }, 'h3'))}\n</div>`,
        `<div class="col-md-auto">\n${p.block(p.button('Write to us', 'primary', 'btn-lg'))}\n</div>`,
        '</div>',
        '</div>',
      ),
    ),
  ],
)
