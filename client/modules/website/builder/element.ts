/*
 * Gives the editors a view of the shared editor's active element: its tag, its role and its
 * styles. Nothing is cached, so each function returned by `useDpbElement` follows the selection,
 * and style changes end with `frameRefresh`, as the DOM is not reactive by itself.
 */
import { useDpbEditor } from './editor'

export const headings = [1, 2, 3, 4, 5, 6].map(level => ({
  class: `h${level}`,
  value: `H${level}`,
  label: `Heading ${level}`,
}))

const number = /-?[\d.]+/

export const numberIn = (text = '') => {
  // Takes the first number only: `12px` gives 12, while `auto` and an empty text give undefined.
  const found = number.exec(text)?.[0]
  return found === undefined ? undefined : Number(found)
}

/** What the editors read from the active element and change in it. */
export const useDpbElement = () => {
  const editor = useDpbEditor()

  const elementTag = () => editor.activeElement?.tagName ?? ''
  const isHeading = () => headings.some(({ value }) => value === elementTag())
  const isButton = () => elementTag() === 'BUTTON' || editor.activeElement?.getAttribute('role') === 'button'
  const isDisabled = () =>
    Boolean(editor.activeElement?.classList.contains('disabled') || editor.activeElement?.hasAttribute('disabled'))

  /** The style of the element itself or, if it has none, the computed one. */
  const getStyleProp = (property: string) => {
    const { activeElement: element, frameWindow } = editor
    if (!element || !frameWindow) return ''
    return element.style.getPropertyValue(property) || frameWindow.getComputedStyle(element).getPropertyValue(property)
  }
  const getStylePropNumber = (property: string) => numberIn(getStyleProp(property))
  // Removing the number leaves the unit, so `16px` gives `px`; a keyword such as `auto` stays
  // whole.
  const getStylePropString = (property: string) => getStyleProp(property).replace(number, '')

  const updateStyleProp = (property: string, value?: string | null, important = true) => {
    const style = editor.activeElement?.style
    // An empty value or null removes the property, which lets the style sheets apply again.
    if (value) style?.setProperty(property, value, important ? 'important' : '')
    else style?.removeProperty(property)
    editor.frameRefresh()
  }

  return {
    elementTag,
    isHeading,
    isButton,
    isDisabled,
    elementDisplayTag: () => (isButton() ? 'BUTTON' : elementTag()),
    getStyleProp,
    getStylePropNumber,
    getStylePropString,
    updateStyleProp,
  }
}
