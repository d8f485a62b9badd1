import { funnel } from '@/components/charts/builders'
import { t } from '@/core/i18n'

const phases = ['phase1', 'phase2', 'phase3', 'phase4'] as const

/** From "#674fe9" to "#4fa1e9" in equal steps. */
const colors = ['#674fe9', '#5f6ae9', '#5786e9', '#4fa1e9']

/** `counted` is the message key for what the funnel counts. */
export const phasesFunnel = (
  counts: Record<(typeof phases)[number], number>,
  counted: string,
  names: 'reports_cps' | 'reports_client_cps' = 'reports_cps',
) => ({
  ...funnel(
    phases.map(phase => ({ name: t(`crm.${names}_${phase}`), value: counts[phase] })),
    { colors },
  ),
  title: counted,
})
