import useVuelidate, { type ValidationArgs } from '@vuelidate/core'
import { computed, inject, provide, reactive, ref, unref, watch, type MaybeRef } from 'vue'
import { chosenApproval } from '@/components/approvals/approval'
import { changesOf } from '@/core/changes'
import type { AnyRecord, Id } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import { onceSender } from '@/core/once'
import { crudOf, type CollectionOf, type RowIn } from '@/core/store'
import { isSameWork, useUnsavedValues } from '@/core/unsaved'
import { blankOf, rulesOf, targetOf, trimmed, withIds, type FormFields, type KeyOf } from './fields'
import { splitCustom, changedBetween, clashesOf, prefersNewer, joinCustom } from './meanwhile'
import { formLoadingKey } from './loading'
import { ofOthersKey } from './of-others'
import { refusalsKey, refusalsOf, type Refusals } from './refusals'
import { storedKey } from './stored'
import { typedSince } from './typed-since'

// The state of a form that creates or edits one record: its values, rules and errors, how it loads and saves, and what
// happens when somebody else has changed the record meanwhile.

/** A value that begins as null or as an empty list can become anything. */
type Opened<Own> = { [Name in keyof Own]: Own[Name] extends null | undefined | never[] ? any : Own[Name] }
/** Leaves out an object whose names are known only at run time. */
type Named<Own> = string extends keyof Own ? unknown : Own

/** The values of a form: the fields of its record, and those of its `blank`. If neither is known, they can be anything. */
type FormValues<Row, Own = unknown> = unknown extends Row
  ? Opened<Named<Own>> & AnyRecord
  : [KeyOf<Row> | keyof Named<Own>] extends [never]
    ? AnyRecord
    : Opened<Named<Own>> & { [Name in Exclude<KeyOf<Row>, keyof Named<Own>> | `_${string}`]?: any }

/** The record that a form has loaded. */
type Loaded<Row> = [KeyOf<Row>] extends [never] ? AnyRecord : { [Name in KeyOf<Row>]?: any }

type FieldsOf<Row, Own> = FormFields<FormValues<Row, Own>>

/** The type of the form's record, from the answer of its own `get` or from the store's collection. */
type RecordIn<Store, Name, Found> = unknown extends Found
  ? RowIn<Store, Name>
  : Found extends undefined
    ? object
    : Found

export type FormEmit = (event: any, ...given: any[]) => void

interface RecordFormOptions<Store, Name, Found, Own, Row = RecordIn<Store, Name, Found>> {
  store?: Store
  collection?: Name
  /** Used instead of the actions of a store's collection. */
  actions?: {
    get(id?: Id | null, params?: AnyRecord, forceFetch?: boolean): Promise<Found>
    create(values: any): Promise<any>
    update(values: any): Promise<any>
  }
  /** Initial values of a new record besides those of the fields. Called for each new record. */
  blank?: () => Own
  /**
   * The fields of the form. They provide blank values, rules and controls. As a function, they can depend on the
   * values.
   */
  fields?: MaybeRef<FieldsOf<Row, Own>> | ((values: FormValues<Row, Own>) => FieldsOf<Row, Own>)
  /** Additional rules besides those of the fields. */
  rules?: ValidationArgs | ((values: FormValues<Row, Own>) => ValidationArgs)
  /** Returns the form's values for a loaded record. `usual` contains the record's fields with the same names. */
  read?: (record: Loaded<Row>, usual: Partial<FormValues<Row, Own>>) => Partial<FormValues<Row, Own>>
  /** Converts the values for sending. By default, they are sent as they are. */
  payload?: (values: FormValues<Row, Own>, record: Loaded<Row>) => AnyRecord
  /**
   * For a stored record, only the values that the user has changed are sent, plus these. True sends everything, for
   * endpoints that need it.
   */
  sendsAlways?: readonly string[] | true
  /** New rows that are not sent, because nobody has typed in them yet. They stay where they are. */
  waits?: (row: AnyRecord) => boolean
  /** Takes back what the form has stored for a new record, once the user discards that. */
  discarded?: (values: FormValues<Row, Own>) => void
  emit: FormEmit
}

/**
 * What happens after saving: the form closes, stays open with the saved record, or shows another new record. A record
 * that was stored before stays open in that case too.
 */
export type AfterSave = 'close' | 'stay' | 'another'

/**
 * All forms create and edit records with this. Each time it opens, it begins with blank values, and nothing can be
 * saved until the record is loaded. So values can never get from one record into another.
 */
export const useRecordForm = <
  Store extends object,
  const Name extends CollectionOf<NoInfer<Store>>,
  Found = unknown,
  Own = unknown,
>(
  options: RecordFormOptions<Store, Name, Found, Own>,
) =>
  recordForm(options as unknown as AnyOptions) as unknown as RecordFormState<
    FormValues<RecordIn<Store, Name, Found>, Own>,
    Loaded<RecordIn<Store, Name, Found>>
  >

type AnyOptions = RecordFormOptions<object, string, any, AnyRecord>

const recordForm = (options: AnyOptions) => {
  const { emit } = options
  const { get, create, update } = options.actions ?? crudOf(options.store!, options.collection!)
  const values = ref<AnyRecord>({ ...options.blank?.() })
  const fields = computed(
    () => (typeof options.fields === 'function' ? options.fields(values.value) : unref(options.fields)) ?? [],
  )
  const blank = () => copyOf<AnyRecord>({ ...blankOf(fields.value), ...options.blank?.() })
  values.value = blank()

  /** The record as it was loaded, plus the options that were chosen in pickers. */
  const record = ref<AnyRecord>({})
  const id = ref<Id>()
  const loading = ref(false)
  provide(formLoadingKey, loading)
  const saving = ref(false)
  const failed = ref(false)
  /** The server's errors for the last save. */
  const refusals = ref<Refusals>({})
  provide(refusalsKey, refusals)
  const ofOthers = computed(() => Boolean(record.value.is_of_others))
  provide(ofOthersKey, ofOthers)
  const tellStored = inject(storedKey, undefined)
  /** While a saved form disappears, a second click must not save it again. */
  const closed = ref(false)
  let isStored = false
  /** The values that a user can change. */
  const wordsIn = ({ approval, ...given }: AnyRecord): AnyRecord =>
    splitCustom(approval === undefined ? given : { ...given, approval: chosenApproval(approval) })
  /** Converts values for sending. */
  const sentOf = (given: AnyRecord, of: AnyRecord): AnyRecord =>
    splitCustom(withIds(fields.value, options.payload?.(given, of) ?? trimmed(fields.value, given)))
  /** The same for values that were not validated. They may not be complete enough for sending. */
  const sentOfAny = (given: AnyRecord, of: AnyRecord): AnyRecord => {
    try {
      return sentOf(given, of)
    } catch {
      return {}
    }
  }
  const { isChanged, mayClose, forgetChanges, send, countSentAsSaved, countAsSaved, sentBefore } = useUnsavedValues(
    () => wordsIn(values.value),
    () => (id.value === undefined ? undefined : sentOfAny(values.value, record.value)),
    () => !isStored && options.discarded?.(values.value),
  )
  /** The record as it was loaded. It is needed later to find out what others have changed. */
  let loaded: AnyRecord = {}
  let sendOnce = onceSender()
  /** Counts the openings, so that a late answer cannot change a record that was opened after it. */
  let opening = 0

  const rules = computed(() => ({
    ...rulesOf(fields.value),
    ...(typeof options.rules === 'function' ? options.rules(values.value) : options.rules),
  }))
  // A record is validated separately, even if its form is inside another one.
  const validation = useVuelidate(rules, values, { $stopPropagation: true })

  // Only new fields get a value. Replacing all values would trigger fields that depend on them, in an endless loop.
  watch(fields, () => {
    const added = Object.entries(blank()).filter(([key]) => !(key in values.value))
    Object.assign(values.value, Object.fromEntries(added))
  })

  const begin = (wanted?: Id) => {
    opening++
    forgetChanges()
    sendOnce = onceSender()
    id.value = wanted
    isStored = wanted !== undefined
    record.value = {}
    refusals.value = {}
    loading.value = saving.value = failed.value = closed.value = false
    values.value = blank()
    validation.value.$reset()
  }

  /** The form's values for a loaded record. */
  const readFrom = (found: AnyRecord, known: AnyRecord): AnyRecord => {
    const names = Object.keys(known).filter(key => found[key] !== undefined)
    const usual = copyOf(Object.fromEntries(names.map(key => [key, found[key]])))
    return options.read?.(found, usual) ?? usual
  }
  const valuesIn = (found: AnyRecord): AnyRecord => {
    const start = blank()
    return { ...start, ...readFrom(copyOf(found), start) }
  }

  const show = (found: AnyRecord) => {
    forgetChanges()
    loaded = copyOf(found)
    record.value = copyOf(found)
    Object.assign(values.value, readFrom(record.value, values.value))
  }

  /** Opens the record with this id, or a new one with the given values. */
  const open = async (wanted?: Id | null, given?: AnyRecord) => {
    begin(wanted ?? undefined)
    if (!wanted) return void Object.assign(values.value, given)
    const current = opening
    loading.value = true
    // Always reads the record again. The row in the list may be old, and saving it would undo other people's changes.
    const found = await get(wanted, {}, true).catch(() => undefined)
    if (current !== opening) return
    if (found) show(found)
    else failed.value = true
    loading.value = false
  }

  /** The chosen options of selects. The record keeps them besides the values. */
  const picked = () => {
    const models = fields.value.flatMap(({ select }) => select?.model ?? [])
    return Object.fromEntries(models.map(model => [model, record.value[model]]))
  }

  /**
   * Continues with a stored record or a new one. Present values that are kept count as unsaved. A stored record comes into
   * the present rows, so that whoever is typing in one stays there.
   */
  const goOn = (wanted: Id | undefined, saved: AnyRecord | undefined, keep: ReturnType<typeof typedSince>) => {
    const [now, isTyped] = [{ values: values.value, picked: picked() }, isChanged()]
    begin(wanted)
    if (saved) show(saved)
    if (isTyped) countAsSaved()
    else if (!saved) return
    const kept = keep(now, { values: values.value, picked: picked() })
    Object.assign(values.value, kept.values)
    Object.assign(record.value, kept.picked)
  }

  /** Everything that the user has changed in the form. */
  const mine = (): AnyRecord =>
    Object.fromEntries(
      Object.entries(wordsIn(values.value)).filter(([name]) => options.sendsAlways === true || isChanged(name)),
    )

  /** Continues with a newer version of the record. The user's changes stay in fields that have not changed in it. */
  const showNewer = (newer: AnyRecord) => {
    const theirs = changedBetween(wordsIn(valuesIn(loaded)), wordsIn(valuesIn(newer)))
    const names = Object.keys(mine()).filter(name => !theirs.includes(name))
    const models = fields.value.flatMap(field => (names.includes(targetOf(field)) ? (field.select?.model ?? []) : []))
    const kept = (from: AnyRecord, wanted: string[]) => Object.fromEntries(wanted.map(name => [name, from[name]]))
    goOn(id.value, newer, (now, saved) => ({
      values: joinCustom({ ...splitCustom(saved.values), ...kept(splitCustom(now.values), names) }),
      picked: kept(now.picked, models),
    }))
  }

  /** The user's changes to a stored record. */
  const changesIn = (given: AnyRecord) => {
    const always = options.sendsAlways ?? []
    if (always === true) return given
    const before = sentBefore() ?? sentOfAny(valuesIn(loaded), loaded)
    const changed = Object.entries(given).filter(
      ([name, value]) => always.includes(name) || !isSameWork(before[name], value),
    )
    // The server keeps fields that are not sent. So a cleared field must be sent as null.
    return Object.fromEntries(changed.map(([name, value]) => [name, value ?? null]))
  }

  /**
   * Saves the changes to a stored record. If others have changed it in the meantime, the user is asked only about
   * fields that both have changed.
   */
  const change = async (given: AnyRecord) => {
    const [current, wanted] = [opening, id.value]
    const changes = changesIn(given)
    const along = options.sendsAlways === true ? [] : (options.sendsAlways ?? [])
    // A button next to the form may have changed the record, and the form has used that answer since.
    const { updated_at, version: shown } = record.value
    const seen =
      String(updated_at ?? '') > String(loaded.updated_at ?? '') ? { ...loaded, updated_at, version: shown } : loaded
    for (let known = seen, time = 1; ; time++) {
      const { version, updated_at: unchanged_since } = known
      let failure: any
      // If the whole record is sent, it would undo all other changes. Without a version, the server could not notice
      // that.
      if (options.sendsAlways !== true || version !== undefined || unchanged_since || time > 1)
        try {
          return await update(changesOf({ version, unchanged_since, ...joinCustom(changes), id: wanted }, given))
        } catch (refused) {
          failure = refused
          if (!failure?.data?.stale) throw failure
        }
      const newer = copyOf(await get(wanted, {}, true))
      // Values that are always sent could also undo decisions of others, for example that a document is no longer a
      // draft.
      const among = (of: AnyRecord) => Object.fromEntries(along.map(name => [name, of[name]]))
      const stateOf = (of: AnyRecord) => ({ ...among(of), ...wordsIn(valuesIn(of)) })
      const clashes = clashesOf({ ...among(changes), ...mine() }, stateOf(known), stateOf(newer))
      if (clashes.length || time > 3) {
        const showsNewer = await prefersNewer(fields.value, clashes)
        if (current === opening && showsNewer) showNewer(newer)
        // If the user saves again after the question, his values replace those of the others.
        else if (current === opening) loaded = newer
        throw failure
      }
      known = newer
    }
  }

  const ready = computed(() => ![loading, saving, failed, closed].some(({ value }) => value))

  const save = async (then: AfterSave = 'close') => {
    if (!ready.value || ofOthers.value) return
    const current = opening
    saving.value = true
    refusals.value = {}
    try {
      if (!(await validation.value.$validate())) return
      const given = sentOf(values.value, record.value)
      const keep = typedSince({ values: values.value, picked: picked() }, options.waits)
      send()
      const saved = await (id.value === undefined ? sendOnce(joinCustom(given), create) : change(given))
      if (current === opening) {
        isStored = true
        countSentAsSaved()
      }
      emit('success', saved)
      // The form does not close if the user has typed something in the meantime, or if a form inside it has unsaved
      // changes.
      const closes = then === 'close' && current === opening && (await mayClose())
      if (current !== opening) return saved
      if (closes) {
        closed.value = true
        emit('close')
      } else if (saved?.id && (then !== 'another' || id.value !== undefined)) {
        if (id.value === undefined) tellStored?.(saved.id)
        // The answer can be another record than the one that was opened, for example a visit of the opened plan.
        goOn(id.value ?? saved.id, saved, keep)
      } else if (id.value === undefined) goOn(undefined, undefined, keep)
      return saved
    } catch (failure) {
      // The error has already been shown. The form keeps the typed values.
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
    /** Whether the record belongs to another member and can only be read. */
    ofOthers,
    editing: computed(() => id.value !== undefined),
    loading,
    saving,
    failed,
    ready,
    open,
    /** Sets values from outside. In a stored record they count as changes. */
    fill: (given: AnyRecord = {}) => {
      if (id.value !== undefined && Object.keys(given).length) countAsSaved()
      Object.assign(values.value, copyOf(given))
    },
    retry: () => open(id.value),
    /** Shows the record as a button beside the form has changed it. A late answer reaches neither another record nor a save. */
    follow: (changed: AnyRecord) => void (ready.value && changed.id === record.value.id && showNewer(changed)),
    save,
    /** Whether the user has changed anything, or this value, since the record was loaded or saved. */
    isChanged: (name?: string) => isChanged(name),
    /** The present values no longer count as unsaved. */
    forgetChanges,
    close: async () => (await mayClose()) && emit('close'),
  })
}

type AnyForm = ReturnType<typeof recordForm>

export interface RecordFormState<Values = any, Loaded = any> extends Omit<AnyForm, 'fields' | 'values' | 'record'> {
  fields: FormFields<Values>
  values: Values
  /** The record as it was loaded, plus the options that were chosen in pickers. */
  record: Loaded
}
