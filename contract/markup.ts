const words = (...lines: string[]) => lines.join(' ').split(' ')

/**
 * The markup that stored texts may contain. The server removes everything else before storing, the client before
 * showing.
 */
export const allowedTags = words(
  'h1 h2 h3 h4 h5 h6 p div span br hr pre blockquote center address section article aside header footer',
  'a b strong i em u s del ins small sub sup mark code kbd q cite abbr time font bdi bdo wbr',
  'ul ol li dl dt dd img figure figcaption table caption colgroup col thead tbody tfoot tr th td',
)

export const allowedAttributes = words(
  'class style dir align title data-* readonly contenteditable href target rel src alt width height',
  'color size face start colspan rowspan border cellpadding cellspacing',
)

/**
 * Removes styles that would place an element over the rest of the page. Otherwise a text could show a false login form.
 */
export const cleanStyle = (style: string) =>
  style
    .replace(/\/\*[^]*?(\*\/|$)/g, ' ')
    .split(';')
    // A name can also be written with escape characters.
    .filter(part => !/(^|[^-\w])(position|z-index)\s*:|^[^\\]*\\[^:]*:/i.test(part))
    .join(';')

export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`)
