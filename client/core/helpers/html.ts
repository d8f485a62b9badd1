import { allowedAttributes, allowedTags, cleanStyle } from '@contract/markup'
import { shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'

/**
 * Stored HTML may reach the page only through this. It is loaded when it is first needed. The class "foreign-text"
 * around the HTML prevents it from covering the rest of the page.
 */
export const loadSanitizer = async () => {
  const { default: purifier } = await import('dompurify')
  purifier.removeAllHooks()
  purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
    if (attribute.attrName === 'style') attribute.attrValue = cleanStyle(attribute.attrValue)
  })
  return (html: string) => purifier.sanitize(html, { ALLOWED_TAGS: allowedTags, ALLOWED_ATTR: allowedAttributes })
}

export const sanitizeHtml = async (html: string | null | undefined) => (html ? (await loadSanitizer())(html) : '')

/** For `v-html`. Empty until the text has been cleaned. */
export const useSafeHtml = (html: MaybeRefOrGetter<string | null | undefined>) => {
  const safe = shallowRef('')
  watch(
    () => toValue(html),
    async (source, _, onCleanup) => {
      let current = true
      onCleanup(() => (current = false))
      const cleaned = await sanitizeHtml(source)
      if (current) safe.value = cleaned
    },
    { immediate: true },
  )
  return safe
}

/** The plain text, for a line or a card. Parsing it here neither runs nor loads anything. */
export const textOfHtml = (html: string | null | undefined) =>
  new DOMParser().parseFromString(html ?? '', 'text/html').body.textContent.trim()
