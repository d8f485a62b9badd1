import type { Platform } from '../types'
import { callDetector, callPlacer } from './own-plugins'

/** Without the shell's own plugins, the phone can make calls but does not report them. */
export const calls: Pick<Platform, 'placeCall' | 'watchCalls'> = {
  async placeCall(number) {
    if (callPlacer) await callPlacer.call({ number, bypassAppChooser: false })
    else window.open(`tel:${encodeURIComponent(number)}`, '_self')
  },
  async watchCalls(report) {
    callDetector?.detectCallState({ action: 'ACTIVATE' }).catch(console.warn)
    await callDetector?.addListener('callStateChange', ({ callState }) => {
      if (callState === 'ON_HOLD') report('started')
      else if (callState === 'IDLE' || callState === 'CALL_STATE_IDLE') report('ended')
    })
  },
}
