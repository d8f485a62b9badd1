/*
 * Moves several tracks on by one step in a single request. It checks the pair of steps, the right
 * to stamp, the tracks themselves, where they stand, and the fields the step needs. Only then is
 * one change worked out and written to all of them, so a fault in one track stops the whole group.
 */
import { modelClass } from '@contract/models'
import { advanced, chosenFor, missingFor, rightToStamp, stepAfter } from '@contract/order-tracks'
import { done } from '../../core/answers'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asIds } from '../../core/query'
import { forbidden, invalid, notFound, Refusal } from '../../core/refusal'
import { updateAll } from '../../core/rows'
import { filled } from '../../core/texts'
import { visibleRecords } from '../../core/visible-record'
import { orderTrackRecord } from './record'
import { orderTracks, type OrderTrackRow } from './tables'
import { texts } from './texts'
import { asShownStep, faultOfWindow, following, tracksPath } from './tracks'

/** Moves tracks at the same step to the next one: all of them or none. */
export const confirmBulk = post(
  `${tracksPath}/confirm-bulk`,
  async context => {
    const { body } = context
    const [current, next] = [asShownStep(body.currentStep), asShownStep(body.nextStep)]
    // Leaving out a name and skipping a step both end here, as the next step must directly follow
    // the current one.
    if (!current || !next || stepAfter(current) !== next) throw invalid({ nextStep: texts.no_next_step })
    if (!context.can(rightToStamp(next))) throw forbidden()

    // Duplicates must go, because the number of tracks found is compared with the number of ids:
    // [5, 5] finds one track and would look as if one were missing.
    const ids = [...new Set(asIds(body.order_ids))]
    // The tracks are held so that of two requests at once only one can move them. The other then
    // meets the check of their step and gets 409.
    const held = await visibleRecords(context, modelClass.orderTrack, ids, { hold: true, toChange: true })
    if (!ids.length || held.size < ids.length) throw notFound()
    const tracks = [...held.values()] as OrderTrackRow[]
    // `step` names the stamp that is still to come, so a track that is at `current` has `next`
    // here.
    const elsewhere = tracks.filter(({ step, canceled_at }) => step !== next || canceled_at)
    if (elsewhere.length) {
      const named = elsewhere.map(({ id }) => `#${id}`).join(', ')
      throw new Refusal(409, filled(texts.moved_meanwhile, { tracks: named }))
    }

    // Empty values are dropped, so a null courier does not wipe out the one a track already has.
    const sent = chosenFor(next).filter(field => body[field])
    const chosen: Partial<OrderTrackRow> = await readInput(context, orderTracks, sent, body, { partial: true })
    const missing = tracks.flatMap(track => missingFor({ ...track, ...chosen }, next))
    // All faults go into one object, so a field is named once however many tracks share it. A
    // missing value overrides a fault of the window for the same field.
    const errors = Object.assign({}, ...tracks.map(track => faultOfWindow({ ...track, ...chosen })))
    for (const field of missing) errors[field] = 'required'
    if (Object.keys(errors).length) throw invalid(errors)

    // The first track serves as the pattern for all, as they are at the same step. What is worked
    // out from it must depend only on what the tracks share, because it is written to each of
    // them.
    const change = { ...chosen, ...advanced({ ...tracks[0], ...chosen }, now(context)) }
    await updateAll(context, orderTrackRecord, tracks, { ...change, ...following({ ...tracks[0], ...change }) })
    return done(context, 'updated')
  },
  { can: ['common_order_tracks_update', 'common_order_tracks_update_all'] },
)
