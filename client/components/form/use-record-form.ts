import useVuelidate, { type ValidationArgs } from '@vuelidate/core'
import { computed, inject, provide, reactive, ref, unref, watch, type MaybeRef, type Ref } from 'vue'
import { chosenApproval } from '@/components/approvals/approval'
import type { AnyRecord, Id } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import { onceSender } from '@/core/once'
import { crudOf, type CollectionCrud, type CollectionOf } from '@/core/store'
import { useUnsavedValues } from '@/core/unsaved'
import { blankOf, rulesOf, trimmed, withIds, type CrudFormField } from './fields'
import { ofOthersKey } from './of-others'
import { refusalsKey, refusalsOf, type Refusals } from './refusals'
import { storedKey } from './stored'
import { typedSince } from './typed-since'

export interface RecordFormOptions<Values extends AnyRecord, Store = object> {
  store?: Store
  collection?: CollectionOf<NoInfer<Store>>
  /** In place of the actions of a store's collection. */
  actions?: Pick<CollectionCrud, 'get' | 'create' | 'update'>
  /** What the form asks for; it gives blank values, rules and controls, and may follow the values. */
  fields?: MaybeRef<CrudFormField[]> | ((values: NoInfer<Values>) => CrudFormField[])
  /** What a new record starts from beyond the fields; made anew each time. */
  blank?: () => Values
  /** Rules beyond those of the fields. */
  rules?: ValidationArgs | ((values: Values) => ValidationArgs)
  /** Turns a loaded record into the form's values; by default the entries that the blank has. */
  read?: (record: AnyRecord, values: Values) => Partial<Values>
  /** What is sent; by default the values. */
  payload?: (values: Values, record: AnyRecord) => AnyRecord
  /** Values of a stored record that are sent only if a person has changed them here, since others change them meanwhile. */
  sendsChanged?: readonly (keyof NoInfer<Values> & string)[]
  emit: (event: any, ...given: any[]) => void
}

/** What follows a save: the form closes, goes on with the saved record, or is ready for another new one. */
export type AfterSave = 'close' | 'stay' | 'another'

/**
 * The one way in which a record is created or edited. Every opening starts from blank values, and nothing can be
 * saved until the record has loaded, so no value ever passes from one record into another.
 */
export const useRecordForm = <Values extends AnyRecord = AnyRecord, Store extends object = object>(
  options: RecordFormOptions<Values, Store>,
) => {
  const { emit } = options
  const { get, create, update } = options.actions ?? crudOf(options.store!, options.collection!)
  const values = ref({ ...options.blank?.() }) as Ref<Values>
  const fields = computed(
    () => (typeof options.fields === 'function' ? options.fields(values.value) : unref(options.fields)) ?? [],
  )
  const blank = () => copyOf({ ...blankOf(fields.value), ...options.blank?.() }) as Values
  values.value = blank()

  /** The record as loaded, with what pickers keep beside it. */
  const record = ref<AnyRecord>({})
  const id = ref<Id>()
  const loading = ref(false)
  const saving = ref(false)
  const failed = ref(false)
  /** What the server had against the last save. */
  const refusals = ref<Refusals>({})
  provide(refusalsKey, refusals)
  const ofOthers = computed(() => Boolean(record.value.is_of_others))
  provide(ofOthersKey, ofOthers)
  const tellStored = inject(storedKey, undefined)
  /** While a saved form fades away, a second click must not save it again. */
  const closed = ref(false)
  const typed = (): Values => {
    const { approval } = values.value
    return approval === undefined ? values.value : { ...values.value, approval: chosenApproval(approval) }
  }
  const { isChanged, mayClose, settle, send, settleSent, settleHere } = useUnsavedValues(typed)
  let sendOnce = onceSender()
  /** Counts the openings, so that a late answer never reaches the record opened after it. */
  let opening = 0

  const rules = computed(() => ({
    ...rulesOf(fields.value),
    ...(typeof options.rules === 'function' ? options.rules(values.value) : options.rules),
  }))
  // A record is saved on its own, also where its form stands inside another one.
  const validation = useVuelidate(rules, values, { $stopPropagation: true })

  // Only a field that is new gets a value: to replace the values would wake fields that follow them, for ever.
  watch(fields, () => {
    const added = Object.entries(blank()).filter(([key]) => !(key in values.value))
    Object.assign(values.value, Object.fromEntries(added))
  })

  const begin = (wanted?: Id) => {
    opening++
    settle()
    sendOnce = onceSender()
    id.value = wanted
    record.value = {}
    refusals.value = {}
    loading.value = saving.value = failed.value = closed.value = false
    values.value = blank()
    validation.value.$reset()
  }

  const show = (loaded: AnyRecord) => {
    settle()
    record.value = copyOf(loaded)
    const known = Object.keys(values.value).filter(key => record.value[key] !== undefined)
    const read = options.read?.(record.value, values.value)
    Object.assign(values.value, read ?? copyOf(Object.fromEntries(known.map(key => [key, record.value[key]]))))
  }

  /** Shows the record with this id, or a new one, which begins with the given values. */
  const open = async (wanted?: Id | null, given?: AnyRecord) => {
    begin(wanted ?? undefined)
    if (!wanted) return void Object.assign(values.value, given)
    const current = opening
    loading.value = true
    // A list may have loaded its row long ago, and whoever saves that undoes what others have changed since.
    const loaded = await get(wanted, {}, true).catch(() => undefined)
    if (current !== opening) return
    if (loaded) show(loaded)
    else failed.value = true
    loading.value = false
  }

  /** The changes of a stored record, with the version to which they were made. */
  const asChange = (given: AnyRecord) => {
    const unchanged = (options.sendsChanged ?? []).filter(name => !isChanged(name))
    const sent = Object.fromEntries(Object.entries(given).filter(([name]) => !unchanged.includes(name)))
    const { version } = record.value
    return { ...(version !== undefined && { version }), ...sent, id: id.value }
  }

  /** What the picked options of selects are, which the record keeps beside the values. */
  const picked = () => {
    const models = fields.value.flatMap(({ select }) => select?.model ?? [])
    return Object.fromEntries(models.map(model => [model, record.value[model]]))
  }

  /** Goes on with the saved record, or with a new one. What was typed while it was being saved stays, and is unsaved. */
  const goOn = (saved: AnyRecord | undefined, keep: ReturnType<typeof typedSince>) => {
    const now = isChanged() ? { values: values.value, picked: picked() } : undefined
    begin(saved?.id)
    if (saved) show(saved)
    if (!now) return
    settleHere()
    const kept = keep(now, { values: values.value, picked: picked() })
    Object.assign(values.value, kept.values)
    Object.assign(record.value, kept.picked)
  }

  const ready = computed(() => ![loading, saving, failed, closed].some(({ value }) => value))

  const save = async (then: AfterSave = 'close') => {
    if (!ready.value || ofOthers.value) return
    const current = opening
    saving.value = true
    refusals.value = {}
    try {
      if (!(await validation.value.$validate())) return
      const given = options.payload?.(values.value, record.value) ?? trimmed(fields.value, values.value)
      const keep = typedSince({ values: values.value, picked: picked() })
      send()
      const saved = await (id.value === undefined
        ? sendOnce(withIds(fields.value, given), create)
        : update(withIds(fields.value, asChange(given))))
      if (current === opening) settleSent()
      emit('success', saved)
      // What was typed meanwhile, or is unsaved in another form that stands inside this one, would go with it.
      const closes = then === 'close' && current === opening && (await mayClose())
      if (current !== opening) return saved
      if (closes) {
        closed.value = true
        emit('close')
      } else if (then !== 'another' && saved?.id) {
        if (id.value === undefined) tellStored?.(saved.id)
        goOn(saved, keep)
      } else if (id.value === undefined) goOn(undefined, keep)
      return saved
    } catch (failure) {
      // The failure has been shown; the form keeps what was typed.
      if (current === opening) refusals.value = refusalsOf(failure)
    } finally {
      if (current === opening) saving.value = false
    }
  }

  return reactive({
    fields,
    values,
    record,
    validation,
    refusals,
    /** Another member's record is only shown. */
    ofOthers,
    editing: computed(() => id.value !== undefined),
    loading,
    saving,
    failed,
    ready,
    open,
    retry: () => open(id.value),
    save,
    /** Whether a person has changed anything, or this value, since it was loaded or saved. */
    isChanged: (name?: string) => isChanged(name),
    /** What stands in the form now is nobody's unsaved work. */
    settle,
    close: async () => (await mayClose()) && emit('close'),
  })
}

export type RecordFormState = ReturnType<typeof useRecordForm<any, any>>
