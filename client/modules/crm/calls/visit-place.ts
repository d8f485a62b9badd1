import type { GeoPoint } from '@server/core/places'
import { promiseTimeout } from '@vueuse/core'
import { shallowRef } from 'vue'
import type { Answer } from '@/core/http'
import { t } from '@/core/i18n'
import { platform } from '@/core/platform'
import { useAlertStore } from '@/core/stores/alert'

const patience = 5000

/**
 * The server decides whether a visit needs a position. The user may never answer the question for permission, so there
 * is a time limit.
 */
export const devicePoint = async (): Promise<GeoPoint | undefined> => {
  const found = await Promise.race([platform.position(patience), promiseTimeout(2 * patience)]).catch(() => undefined)
  return found ? { lat: found.latitude, lng: found.longitude } : undefined
}

/** If a visit was refused because it was too far away, offers to compare the two places. */
export const usePlaceRefusal = (compare: () => void) => {
  const compared = shallowRef<{ current: GeoPoint; target: GeoPoint; distance?: number }>()

  const notice = (failure: unknown) => {
    const data = (failure as Answer | undefined)?.data?.data
    if (data?.latitude === undefined) return false
    compared.value = {
      current: { lat: data.latitude, lng: data.longitude },
      target: { lat: data.checkin_geo_latitude, lng: data.checkin_geo_longitude },
      distance: data.distance,
    }
    useAlertStore().add({
      type: 'info',
      message: t('shared.location_compare_tip'),
      displaySeconds: 5,
      clickLabel: t('shared.location_compare'),
      clickCallback(card) {
        card.destroy()
        compare()
      },
    })
    return true
  }
  return { compared, notice }
}
