import { defaultTreeAdapter, parseFragment, serialize, Tokenizer, type DefaultTreeAdapterTypes as Tree } from 'parse5'

// Pages of a company's website hold any markup but what could run. Other texts keep to the few tags of `markup.ts`.

const forbidden = new Set('script object embed applet base meta link plaintext'.split(' '))
/** Their text is written unescaped. In SVG, or where no scripts run, browsers read it as markup. */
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

/** Whether a text would run, or reach beyond its end, if something read it as markup. */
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

/** The text as it is, else with blanks by which no tag begins in it: to `(400px<width)` they mean nothing. */
const harmless = (text: string) => {
  if (!hides(text)) return text
  const apart = text.replace(/<(?=[a-z])/gi, '< ')
  return hides(apart) ? '' : apart
}

/** Browsers nest 512 deep. */
const deepest = 600
const mostElements = 100_000

/**
 * Takes all that could run out of stored markup, and leaves the rest as it is. One cleaner serves all texts of a page:
 * a short text can stand for endless elements, so it gives up (with a RangeError) after too many in all.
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
  /** Texts within the markup are read as such too, so their tags count as well. */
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

/** A style sheet that names an end tag would end its element on the site. */
export const endsItsElement = (css: string) => css.includes('</')
