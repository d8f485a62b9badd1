/*
 * Builds five preset sections that present a team, as strings of markup, when the module is
 * loaded. Names, roles and portraits come from `./parts`; only the sentences about the people are
 * kept here. Two sections take their people from `p.everybody` and so follow a change of that
 * list, while the other three name theirs one by one.
 */
import * as p from './parts'

/**
 * `daniel` and `lina` have no sentence, which `Partial` allows. They appear only in the sections
 * that show name and role alone.
 */
const about: Partial<Record<p.Person, string>> = {
  amir: 'Built our first table and still checks every new one himself.',
  nora: 'Draws by hand first, and only then lets a computer near it.',
  salma: 'Knows our customers by their voice, and their dogs by name.',
  youssef: 'Finds the right piece of wood with his eyes closed.',
  maya: 'Tells our stories, and leaves out nothing but the boring parts.',
  sam: 'Has never been late. He says that it is luck.',
}

/**
 * Name, role and sentence. For a person without a sentence the last part is an empty string, which
 * `p.lines` drops, so no empty paragraph remains.
 */
const introduced = (person: p.Person) =>
  p.lines(
    `<h3 class="h5 fw-bold mb-0" editable="inline">${p.nameOf(person)}</h3>`,
    `<p class="text-primary mb-2" editable="inline">${p.roleOf(person)}</p>`,
    about[person] ? `<p class="text-muted mb-0" editable="inline">${about[person]}</p>` : '',
  )
/**
 * The short form without a sentence. It is not `p.named`, which is called below and gives the
 * sections their names.
 */
const named = (person: p.Person) =>
  p.lines(
    `<p class="fw-bold mb-0" editable="inline">${p.nameOf(person)}</p>`,
    `<p class="text-muted small mb-0" editable="inline">${p.roleOf(person)}</p>`,
  )

/**
 * The numbers belong to the markups by position. The first section takes the first four of
 * `people`, so the order in `./parts` decides who is shown. The last one shows everybody, and its
 * title says "Eight people": whoever adds a person has to change that title too, and the two full
 * rows of four then no longer come out even. The lists of names need `as const`, because
 * `p.portrait` accepts the known keys and not just any string. Only the last section has an id.
 */
export default p.named(
  'Team',
  [1, 2, 3, 4, 5],
  [
    p.section(
      p.lines(
        p.titleBlock({ title: 'The people behind it', text: 'Whoever you call, it will be one of them.' }),
        p.columns(
          p.everybody
            .slice(0, 4)
            .map(person =>
              p.block(p.lines(p.portrait(person, 160, 'rounded-circle mb-3'), named(person)), 'text-center'),
            ),
          'row-cols-2 row-cols-lg-4 g-4',
        ),
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ over: 'Our team', title: 'Nice to meet you' }),
        p.columns(
          (['amir', 'nora', 'salma'] as const).map(person =>
            p.lines(
              '<div class="lc-block card h-100 border-0 shadow-sm rounded-4 overflow-hidden">',
              p.portrait(person, 400, 'w-100'),
              `<div class="card-body p-4">\n${introduced(person)}\n</div>`,
              '</div>',
            ),
          ),
        ),
      ),
      { classes: 'bg-light' },
    ),
    p.section(
      p.lines(
        p.titleBlock({ title: 'Who does what' }),
        p.columns(
          (['amir', 'nora', 'youssef', 'maya', 'salma', 'sam'] as const).map(person =>
            p.lines(
              '<div class="lc-block d-flex gap-3">',
              `<div class="flex-shrink-0">\n${p.portrait(person, 88)}\n</div>`,
              `<div>\n${introduced(person)}\n</div>`,
              '</div>',
            ),
          ),
          'row-cols-1 row-cols-md-2 g-4 g-lg-5',
        ),
      ),
      { classes: 'overflow-hidden' },
    ),
    p.section(
      p.lines(
        '<div class="row align-items-center g-4 gx-lg-5">',
        '<div class="col-lg-5">',
        p.block(
          p.heading({
            title: 'Small enough to know each other',
            text: 'Twenty people, eleven languages and one very good coffee machine.',
          }),
          'mb-4',
        ),
        p.block(p.button('Work with us', 'outline-primary')),
        '</div>',
        '<div class="col-lg-7">',
        p.columns(
          (['maya', 'daniel', 'lina', 'youssef'] as const).map(person =>
            p.block(p.lines(p.portrait(person, 400, 'rounded-4 w-100 mb-2'), named(person))),
          ),
          'row-cols-2 g-4',
        ),
        '</div>',
        '</div>',
      ),
    ),
    p.section(
      p.lines(
        p.titleBlock({ over: 'Everybody', title: 'Eight people, one team' }),
        p.columns(
          p.everybody.map(person =>
            p.card(p.block(p.lines(p.portrait(person, 112, 'rounded-circle mb-3'), named(person)), 'text-center')),
          ),
          'row-cols-2 row-cols-md-4 g-3',
        ),
      ),
      { id: 'team-section', classes: 'bg-light' },
    ),
  ],
)
