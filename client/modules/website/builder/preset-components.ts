/**
 * Holds the ready-made elements as plain strings, which `preset` and `repeat` put together once,
 * when the module loads. Each markup needs exactly one root element, because the editor's
 * `elementOf` takes the first element and drops the rest. The test also requires that the markup
 * passes the cleaner unchanged. The class or tag of the root decides which groups of the tab
 * "Content" appear after insertion: `progress` brings the controls of the progress bar, for
 * instance, so changing a root class here can take its controls away.
 */
export interface DpbPresetComponent {
  name: string
  /** The markup of one element. */
  markup: string
  /** The address of the icon. */
  image: string
}

/**
 * The icon is given as a bare file name, so `hr` becomes `hr.svg` in the icon folder. Two presets
 * may share an icon, as "Button" and "Html Button" do, but not a name.
 */
const preset = (name: string, icon: string, markup: string): DpbPresetComponent => ({
  name,
  markup,
  image: `/assets/modules/dpb/icons/${icon}.svg`,
})

/**
 * Writes one piece of markup for each item and joins them without a separator, since the default
 * comma of `join` would show up as text. An empty list gives an empty string. Items go in
 * unescaped, so a text with `&` or `<` has to be written as HTML already. Calls can be nested: in
 * the table, the outer call writes a row, puts its first value into a `th`, and the inner call
 * writes the other three as `td`.
 */
const repeat = <Item>(items: Item[], markup: (item: Item) => string) => items.map(markup).join('')

/** The elements that the user can insert beside the chosen one, by group. */
export const presetComponents: Record<string, DpbPresetComponent[]> = {
  'Bootstrap 5': [
    preset('Button', 'button', '<a class="btn btn-primary" href="#" role="button">Button</a>'),
    preset('Alert', 'alert', '<div class="alert alert-primary" role="alert">Something worth knowing.</div>'),
    preset('Badge', 'badge', '<span class="badge bg-primary">New</span>'),
    preset(
      'Breadcrumbs',
      'breadcrumbs',
      `<ol class="breadcrumb"><li class="breadcrumb-item"><a href="#">Home</a></li>
        <li class="breadcrumb-item"><a href="#">Products</a></li><li class="breadcrumb-item active">Desks</li></ol>`,
    ),
    preset(
      'Button Group',
      'button_group',
      `<div class="btn-group" role="group">${repeat(
        ['First', 'Second', 'Third'],
        text => `<button type="button" class="btn btn-primary">${text}</button>`,
      )}</div>`,
    ),
    preset(
      'Card',
      'panel',
      `<div class="card"><div class="card-body"><h5 class="card-title">Card title</h5>
        <p class="card-text">A few words that say what this card is about.</p>
        <a class="btn btn-primary" href="#" role="button">Read more</a></div></div>`,
    ),
    preset(
      'Container',
      'container',
      '<div class="container"><p>A container keeps its content at a readable width.</p></div>',
    ),
    preset(
      'Grid Row',
      'grid_row',
      `<div class="row">${repeat(
        ['First', 'Second', 'Third'],
        text => `<div class="col-md"><p>${text} column</p></div>`,
      )}</div>`,
    ),
    preset(
      'List Group',
      'list_group',
      `<ul class="list-group">${repeat(
        ['First entry', 'Second entry', 'Third entry'].map((text, index) => [index + 1, text]),
        ([number, text]) => `<li class="list-group-item"><span class="badge bg-primary">${number}</span> ${text}</li>`,
      )}</ul>`,
    ),
    preset(
      'Pagination',
      'pagination',
      `<ul class="pagination">${repeat(
        ['Previous', '1', '2', '3', 'Next'],
        text => `<li class="page-item"><a class="page-link" href="#">${text}</a></li>`,
      )}</ul>`,
    ),
    preset(
      'Progress Bar',
      'progressbar',
      `<div class="progress"><div class="progress-bar" role="progressbar" aria-valuenow="50" aria-valuemin="0"
        aria-valuemax="100" style="width: 50%"></div></div>`,
    ),
    preset(
      'Table',
      'table',
      `<table class="table"><thead><tr>${repeat(
        ['#', 'First Name', 'Last Name', 'Username'],
        text => `<th scope="col">${text}</th>`,
      )}</tr></thead><tbody>${repeat(
        [
          ['1', 'Amir', 'Hassan', 'amir'],
          ['2', 'Nora', 'Lind', 'nora'],
          ['3', 'Maya', 'Cole', 'maya'],
        ],
        ([number, ...cells]) => `<tr><th scope="row">${number}</th>${repeat(cells, text => `<td>${text}</td>`)}</tr>`,
      )}</tbody></table>`,
    ),
  ],
  Base: [
    preset('Heading', 'heading', '<h2>Heading</h2>'),
    preset('Paragraph', 'paragraph', '<p>Write here what your visitors should know.</p>'),
    preset(
      'Image',
      'image',
      '<img class="img-fluid" src="/assets/modules/dpb/workspace.jpg" alt="A bright desk" width="1440" height="900">',
    ),
    preset('Horizontal Rule', 'hr', '<hr>'),
    preset('Link', 'link', '<a href="#">Link</a>'),
    preset('Html Button', 'button', '<button type="button">Button</button>'),
    preset(
      'Video',
      'video',
      `<video class="w-100" controls muted playsinline width="1280" height="720" poster="/assets/modules/dpb/shapes.jpg">
        <source src="/assets/modules/dpb/shapes.mp4" type="video/mp4"></video>`,
    ),
  ],
}
