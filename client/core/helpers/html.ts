import { allowedAttributes, allowedTags, cleanStyle } from '@contract/markup'
import { shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'

/**
 * The only way by which stored HTML reaches the page; loaded when there is some. The class "foreign-text" around it keeps it
 * within its place.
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

/** For `v-html`: empty until the text has been cleaned. */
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

/** The text alone, for a line or a card. What is parsed here neither runs nor loads. */
export const textOfHtml = (html: string | null | undefined) =>
  new DOMParser().parseFromString(html ?? '', 'text/html').body.textContent.trim()
