import dayjs from 'dayjs'
import { ref, shallowRef } from 'vue'
import type { CalendarPeriod } from '@/components/calendar/AppCalendar.vue'
import type { AnyRecord, Fetched } from '@/core/crud'
import type { FetchOptions } from '@/core/store'

type Fetch<Row> = (params: AnyRecord, options: FetchOptions) => Promise<Fetched<Row[]> | undefined>

const pause = () => new Promise(resolve => setTimeout(resolve, 200))

/**
 * If the same list is just being loaded for another component, the request is refused. That is not an empty answer, so
 * it is repeated.
 */
const answerTo = async <Row>(fetch: Fetch<Row>, params: AnyRecord) => {
  for (let attempt = 0; attempt < 50; attempt++) {
    const answer = await fetch(params, { dontStore: true })
    if (answer) return answer
    await pause()
  }
  throw new Error('The list is always being loaded')
}

/** All rows of all pages, and the totals of the first page. */
export const fetchAll = async <Row>(fetch: Fetch<Row>, params: AnyRecord) => {
  const first = await answerTo(fetch, { ...params, per_page: 500, page: 1 })
  const data = [...first.data]
  for (let page = 2; page <= Number(first.pagination.last_page ?? 1); page++)
    data.push(...(await answerTo(fetch, { ...params, per_page: 500, page })).data)
  return { data, extra: first.extra }
}

/** Loads the records for the days in a calendar. The visible ones stay until the next answer arrives. */
export const usePeriod = <Row extends { id: number }>(
  ask: (period: [from: string, to: string]) => Promise<{ data: Row[]; extra?: unknown }>,
) => {
  const shown = shallowRef<CalendarPeriod>()
  const rows = shallowRef<Row[]>([])
  const extra = shallowRef<any>()
  const loading = ref(false)
  let latest = 0

  const load = async () => {
    if (!shown.value) return
    const own = ++latest
    loading.value = true
    const { start, end } = shown.value
    // An error has already been shown.
    const answer = await ask([dayjs(start).toISOString(), dayjs(end).toISOString()]).catch(() => undefined)
    if (own !== latest) return
    if (answer) [rows.value, extra.value] = [answer.data, answer.extra]
    loading.value = false
  }

  return {
    rows,
    extra,
    loading,
    load,
    show: (period: CalendarPeriod) => {
      shown.value = period
      load()
    },
    /** Adds a saved row, or replaces its old version. */
    put: (saved: Row) => (rows.value = [...rows.value.filter(({ id }) => id !== saved.id), saved]),
  }
}

/** A day in the form that the server accepts from forms in every language. */
export const sentDay = (day: unknown) =>
  day
    ? dayjs(day as string)
        .locale('en')
        .format('MM/DD/YYYY')
    : null
