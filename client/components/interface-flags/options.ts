import { NButton } from 'naive-ui'
import { h, type VNodeChild } from 'vue'
import { t } from '@/core/i18n'
import { useUieFlags } from './use-uie-flags'

/** The options that the tenant has not hidden. While the interface is being edited, all of them. */
export const uieFilterOptions = <Option extends { value?: any }>(options: Option[], prefix: string) => {
  const { uieMode, uieFlagged } = useUieFlags()
  return options.filter(({ value }) => uieMode.value || !uieFlagged(`${prefix}${value}`))
}

interface MenuItem {
  label?: string | (() => VNodeChild)
  type?: string
  uie_flag?: string
  [entry: string]: unknown
}

/** For the `render-label` of a menu. While the interface is being edited, an eye before the label hides the entry. */
export const uieRenderMenuLabel = ({ label, type, uie_flag }: MenuItem): VNodeChild => {
  const { uieMode, uieFlagged, uieFlagsChanged } = useUieFlags()
  const text = typeof label === 'function' ? label() : label
  if (!uieMode.value || type === 'group') return text
  const toggle = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    uieFlagsChanged(uie_flag)
  }
  const icon = () => h('i', { class: ['las', uieFlagged(uie_flag) ? 'la-eye-slash' : 'la-eye'] })
  const button = h(
    NButton,
    {
      size: 'tiny',
      style: 'margin-inline-end: 1rem',
      'aria-label': t('shared.toggle_content_visibility'),
      'aria-pressed': uieFlagged(uie_flag),
      onClick: toggle,
    },
    icon,
  )
  return h('span', [button, text])
}
