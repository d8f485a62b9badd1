import { defaultTreeAdapter, parseFragment, serialize, Tokenizer, type DefaultTreeAdapterTypes as Tree } from 'parse5'

// Pages of a company's website may contain any markup that cannot run code. Other texts may contain only the few tags
// in `markup.ts`.
//
// No package does this. The cleaner for other texts, `sanitize-html`, lets code through that is hidden in a style sheet
// inside of a picture. DOMPurify needs a browser, and drops table cells without a table and the styles of pictures, which
// ready-made sections have.

const forbidden = new Set('script object embed applet base meta link plaintext'.split(' '))
/**
 * The text in these elements is written without escaping. In SVG, or where scripts are switched off, browsers read it
 * as markup.
 */
const unescaped = new Set('style xmp iframe noembed noframes noscript'.split(' '))
const addresses = new Set('href src action formaction from to by values'.split(' '))
const media = new Set('img image source video audio'.split(' '))

interface Attribute {
  name: string
  value: string
}

const canRun = (tag: string, { name, value }: Attribute) => {
  if (name.startsWith('on') || name === 'srcdoc') return true
  if (!addresses.has(name.replace(/^.*:/, ''))) return false
  const address = value.replace(/[\0- ]/g, '')
  return /(^|;)(java|vb)script:/i.test(address) || (/(^|;)data:/i.test(address) && !media.has(tag))
}

/** Whether a text would run code, or would not end at its end, if something read it as markup. */
const hides = (text: string, level = 0): boolean => {
  if (!text.includes('<')) return false
  if (level > 2) return true
  let found = false
  const ignore = () => {}
  const reader = new Tokenizer(
    { sourceCodeLocationInfo: false },
    {
      onStartTag: ({ tagName, attrs }) => {
        found ||= forbidden.has(tagName) || attrs.some(entry => canRun(tagName, entry) || hides(entry.value, level + 1))
      },
      onComment: ({ data }) => void (found ||= hides(data, level + 1)),
      onParseError: ({ code }) => void (found ||= code.startsWith('eof')),
      onEndTag: ignore,
      onDoctype: ignore,
      onEof: ignore,
      onCharacter: ignore,
      onNullCharacter: ignore,
      onWhitespaceCharacter: ignore,
    },
  )
  reader.write(text, true)
  return found
}

/**
 * The text itself if it is harmless. Otherwise a blank is added after each `<` before a letter, so that no tag can
 * begin there. In conditions such as `(400px<width)` the blank changes nothing.
 */
const harmless = (text: string) => {
  if (!hides(text)) return text
  const apart = text.replace(/<(?=[a-z])/gi, '< ')
  return hides(apart) ? '' : apart
}

/** Browsers allow 512 nested elements. */
const deepest = 600
const mostElements = 100_000

/**
 * Removes everything from stored markup that could run code, and leaves the rest unchanged. Use one cleaner for all
 * texts of a page: a short text can produce endless elements, so the cleaner throws a RangeError after too many in
 * total.
 */
export const markupCleaner = () => {
  let [depth, count] = [0, 0]
  const countElement = () => {
    if (++count > mostElements) throw new RangeError('Too many elements')
  }
  const onItemPush = () => {
    if (++depth > deepest) throw new RangeError('Too deep')
    countElement()
  }
  /** Texts inside the markup are read as markup too, so their tags are counted as well. */
  const keep = (text: string) => {
    for (let at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at + 1)) countElement()
    return harmless(text)
  }
  const treeAdapter = { ...defaultTreeAdapter, onItemPush, onItemPop: () => void depth-- }
  return (html: string) => {
    if (!html.includes('<')) return html
    depth = 0
    const root = parseFragment(html, { treeAdapter })
    const parents: Tree.ParentNode[] = [root]
    for (const parent of parents)
      parent.childNodes = parent.childNodes.filter(node => {
        if ('data' in node) node.data = keep(node.data)
        else if ('value' in node) node.value = unescaped.has(parent.nodeName) ? keep(node.value) : node.value
        else if (!('tagName' in node) || forbidden.has(node.tagName)) return false
        else {
          node.attrs = node.attrs.filter(entry => !canRun(node.tagName, entry))
          for (const entry of node.attrs) entry.value = keep(entry.value)
          parents.push('content' in node ? node.content : node)
        }
        return true
      })
    return serialize(root)
  }
}

/** If a style sheet contains an end tag, its element would end there on the website. */
export const endsItsElement = (css: string) => css.includes('</')
