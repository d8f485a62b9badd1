/*
 * Holds the values of the call form and turns them into fields and into the body of a request. A
 * form starts from `blankCall`, `readCall` overlays the parts of a stored call that have another
 * shape on the server, and `sentCall` converts everything back when saving. The two field
 * functions take the current values, so they have to run again when the result, action type,
 * delivery date or project changes. `resultDetails` decides both which result fields are shown and
 * which are sent, which keeps the two in agreement.
 */
import { actionTypes, resultDetails, visitTypeGroup, type ActionType, type CallResult } from '@contract/crm'
import { maxValue, minValue, required } from '@vuelidate/validators'
import type { CrudFormField, NameIn } from '@/components/form/fields'
import NumberInput from '@/components/form/NumberInput.vue'
import { useUieFlags } from '@/components/interface-flags/use-uie-flags'
import MemberSelect from '@/components/select/MemberSelect.vue'
import NamedRecordSelect from '@/components/select/NamedRecordSelect.vue'
import TagSelect from '@/components/select/TagSelect.vue'
import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'
import { useFileManagerStore, type FileEntry } from '@/core/stores/file-manager'
import { useSettingsStore } from '@/core/stores/settings'
import { useTenantStore } from '@/core/stores/tenant'
import ItemsSelect from '@/modules/items/components/ItemsSelect.vue'
import RealEstateItemSelect from '@/modules/real-estates/components/RealEstateItemSelect.vue'
import RealEstateProjectSelect from '@/modules/real-estates/components/RealEstateProjectSelect.vue'
import CallResultSelect from './CallResultSelect.vue'
import MeetingRoomSelect from './MeetingRoomSelect.vue'
import PossibilityInput from './PossibilityInput.vue'

/**
 * The form holds chosen records whole, not only their ids, so that pickers have something to
 * display. `sentCall` reduces them to ids.
 */
type Picked = AnyRecord & { id: number }

/**
 * A row may be incomplete. With `item` null, its `item_id` is undefined and `JSON.stringify`
 * leaves the key out, while a null price or quantity is sent as null.
 */
export interface SaleItem {
  item: Picked | null
  price: number | null
  quantity: number | null
}

/**
 * This is a function and not a constant so that each form gets its own arrays and objects; shared
 * ones would carry entries from one call into the next. The casts matter because `CallValues` is
 * derived from this result: a bare `null` or `[]` would give a type too narrow to hold later
 * values.
 */
export const blankCall = () => ({
  action_type: actionTypes[0] as ActionType,
  customer: null as Picked | null,
  result: null as CallResult | null,
  result_text: null as string | null,
  result_date: null as string | null,
  result_reason: null as string | null,
  notes: null as string | null,
  delivery_at: null as string | null,
  wait_listed: false,
  assigned_member: null as Picked | null,
  participants: [] as Picked[],
  duration: null as number | null,
  possibility: 0,
  forecasted_sales: null as number | null,
  visit_type: null as { name: string } | null,
  meeting_room: null as Picked | null,
  items: [] as Picked[],
  real_estate_project: null as Picked | null,
  real_estate_items: [] as Picked[],
  sale_items: [] as SaleItem[],
  tags: [] as { id: number | string; name: string }[],
  custom: {} as AnyRecord,
  files: [] as FileEntry[],
  lead_id: null as number | null,
  link_call_log_id: null as number | null,
  sales_order_id: null as number | null,
})

export type CallValues = ReturnType<typeof blankCall>

/**
 * `usual` comes first, so the converted entries after it win. The nested `result_data` becomes
 * three flat fields, each null if the call has no such data. An array in `custom` is replaced by
 * an empty object, because the form expects a record with keys; an object is copied, so that
 * setting a key in the form does not change the stored call.
 */
export const readCall = (call: AnyRecord, usual: Partial<CallValues>): Partial<CallValues> => ({
  ...usual,
  result_text: call.result_data?.text ?? null,
  result_date: call.result_data?.date ?? null,
  result_reason: call.result_data?.reason ?? null,
  visit_type: call.visit_type ? { name: call.visit_type } : null,
  custom: Array.isArray(call.custom) ? {} : { ...call.custom },
})

const idsOf = (records: { id: number }[]) => records.map(({ id }) => id)

/**
 * Works from the form values alone and changes none of them, so it can be called again after a
 * failed save. The one thing it reads from elsewhere is the disk of the file manager store.
 */
export const sentCall = (values: CallValues) => {
  // Names taken out here and in the next line do not reach `plain`, so whole records and flat
  // result fields are not sent under their form names. Others, such as `items`, `tags` and
  // `visit_type`, stay in `plain` and are overwritten further down, which is why `...plain` must
  // come first in the returned object.
  const { customer, assigned_member, participants, meeting_room, files, ...others } = values
  const { result_text, result_date, result_reason, real_estate_project, real_estate_items, ...plain } = others
  // Fields that are no longer shown keep their values in the form. If a user enters a date and
  // then picks a result without `date`, `details.date` is falsy and the old date is dropped.
  // Likewise a reason is sent only if the current result lists it. Without a result, `details` is
  // empty and all three entries are undefined.
  const details = (values.result && resultDetails[values.result]) || {}
  return {
    ...plain,
    is_visit: values.action_type === 'visit',
    result_data: {
      text: (details.text && result_text) || undefined,
      date: (details.date && result_date) || undefined,
      reason: details.reason?.find(reason => reason === result_reason),
    },
    visit_type: values.action_type === 'visit' ? (values.visit_type?.name ?? null) : null,
    meeting_room_id: values.action_type === 'meeting' ? (meeting_room?.id ?? null) : null,
    customer_id: customer?.id,
    assigned_member_id: assigned_member?.id ?? null,
    participants_ids: idsOf(participants),
    items: idsOf(values.items),
    real_estate_project_id: real_estate_project?.id ?? null,
    real_estate_item_ids: idsOf(real_estate_items ?? []),
    sale_items: JSON.stringify(
      values.sale_items.map(({ item, price, quantity }) => ({ item_id: item?.id, price, quantity })),
    ),
    tags: values.tags.map(({ name }) => name),
    files_ids: idsOf(files),
    upload_disk: useFileManagerStore().disk,
  }
}

/** The key under which a company hides this field of the form or makes it required. */
export const flagOf = (key: string) => `crm_call_${key}`

export type CallField = CrudFormField<NameIn<CallValues>> & { /** Companies cannot hide it. */ fixed?: boolean }

/**
 * Widths are parts of a row of 12, as the `grid: 12` of the notes shows: 6 is half a row and 4 is
 * a third.
 */
const [half, third] = [{ md: 6 }, { sm: 6, lg: 4 }]
const picker = (control: object, attributes?: AnyRecord) => ({ control, attributes })
const moment = { type: 'date', date: { timePicker: true } } as const

/**
 * Accepts false and undefined so that the field lists can write conditions inline with `&&`.
 * `flatMap` removes such entries, because an empty array adds nothing, and keeps the order of the
 * rest.
 */
const withFlags = (fields: (CallField | false | undefined)[]) => {
  const { uieFlagged } = useUieFlags()
  return fields.flatMap(field => {
    if (!field) return []
    // Hiding wins over requiring. If a hidden field were also required, the user could not fill it
    // in and the form would never become valid. Rules that the field already has are kept beside
    // the added one.
    const asked = uieFlagged(flagOf(field.key), 'required') && !uieFlagged(flagOf(field.key))
    return asked ? { ...field, rules: { ...field.rules, required } } : field
  })
}

/** The result of the call and the next step. */
export const outcomeFields = ({ result, delivery_at }: CallValues) => {
  // `text` is more than a switch: it is also the label of the `result_text` field. `reason` is the
  // list of reasons to choose from.
  const { text, date, reason } = (result && resultDetails[result]) || {}
  // The two dates depend on each other. If the result asks for a date and `delivery_at` is empty,
  // only the result date is shown and it is required. Once `delivery_at` has a value, both are
  // shown and the result date becomes optional. If the result asks for no date, only the delivery
  // date is shown.
  return withFlags([
    { key: 'result', label: 'crm.result', ...picker(CallResultSelect), rules: { required }, grid: half, fixed: true },
    reason && {
      key: 'result_reason',
      label: result === 'canceled' ? 'crm.cancellation_reason' : 'crm.not_interested_reason',
      type: 'select',
      clearable: true,
      select: {
        options: reason.map(value => ({ value, label: t(`crm.${value}`) })),
        labelField: 'label',
        valueField: 'value',
      },
      grid: half,
    },
    date && {
      key: 'result_date',
      label: 'crm.date',
      ...moment,
      rules: delivery_at ? {} : { required },
      grid: half,
      fixed: true,
    },
    !!text && { key: 'result_text', label: text, grid: half },
    (!date || !!delivery_at) && { key: 'delivery_at', label: 'crm.delivery_date', ...moment, grid: half },
    {
      key: 'assigned_member',
      label: 'crm.assign_to',
      ...picker(MemberSelect, { apps: 'crm', preload: true }),
      grid: half,
    },
    { key: 'notes', label: 'crm.notes', type: 'textarea', rows: 3, grid: 12 },
  ])
}

/**
 * The visit type and the meeting room appear only for their own action type, matching `sentCall`,
 * which sends null for them otherwise. The chosen project's id is handed to the unit picker, so
 * the list must be rebuilt when the project changes.
 */
export const detailFields = ({ action_type, real_estate_project }: CallValues) => {
  // When the company lacks this app, both real estate entries become false and `withFlags` drops
  // them.
  const sellsUnits = useTenantStore().$hasApps('real_estates')
  return withFlags([
    {
      key: 'possibility',
      label: 'shared.possibility',
      ...picker(PossibilityInput),
      rules: { max: maxValue(100) },
      grid: third,
    },
    {
      key: 'forecasted_sales',
      label: 'crm.forecasted_sales',
      ...picker(NumberInput, { min: 0, unit: useSettingsStore().currency }),
      rules: { minValue: minValue(0) },
      grid: third,
    },
    {
      key: 'duration',
      label: 'crm.duration',
      ...picker(NumberInput, { min: 0, decimals: 0, unit: t('shared.seconds') }),
      rules: { minValue: minValue(0) },
      grid: third,
    },
    { key: 'items', label: 'shared.items', ...picker(ItemsSelect), grid: third },
    sellsUnits && {
      key: 'real_estate_project',
      label: 'real_estates.real_estate_project',
      ...picker(RealEstateProjectSelect, { clearable: true }),
      grid: third,
    },
    sellsUnits && {
      key: 'real_estate_items',
      label: 'real_estates.real_estate_items',
      ...picker(RealEstateItemSelect, { projectId: real_estate_project?.id }),
      grid: third,
    },
    { key: 'tags', label: 'shared.tags', ...picker(TagSelect), grid: third },
    {
      key: 'participants',
      label: 'shared.participants',
      ...picker(MemberSelect, { multiple: true, preload: true, selfSelect: false }),
      grid: third,
    },
    action_type === 'visit' && {
      key: 'visit_type',
      label: 'crm.visit_type',
      ...picker(NamedRecordSelect, { group: visitTypeGroup, name: 'visit_type', fetchOnMount: true }),
      grid: third,
    },
    action_type === 'meeting' && {
      key: 'meeting_room',
      label: 'crm.meeting_room',
      ...picker(MeetingRoomSelect),
      grid: third,
    },
    { key: 'wait_listed', label: 'crm.wait_listed', type: 'switch', grid: third },
  ])
}
