import { promiseTimeout } from '@vueuse/core'
import { onBeforeUnmount, onMounted, reactive, ref, shallowReactive, shallowRef, type Ref } from 'vue'
import type { LoadHandler } from '@/components/feedback/InfiniteLoading.vue'
import { useRenewal } from '@/core/renewal'
import type { Fetched } from '@/core/crud'

export interface StripCard {
  id: number
  updated_at?: string | null
}

interface StripSource<Card extends StripCard, Tab extends string> {
  /** The tab that is open at the beginning. */
  tab: Tab
  page(tab: Tab, page: number): Promise<Pick<Fetched<Card[]>, 'data' | 'pagination'> | undefined>
  /** Returns everything that has changed since this moment. */
  changes(since: string, tab: Tab): Promise<Card[]>
  /** Called when cards were added or changed by others. */
  arrived?(cards: Card[]): void
  /** Whether a completed card must be done again. All other cards stay away from the tab that they have left. */
  waits?(card: Card): boolean
}

const seconds = 1000
const pause = 30 * seconds
const farewell = 0.2 * seconds

/** Loads cards page by page, and then updates them when something changes elsewhere. */
export const useCardStrip = <Card extends StripCard, Tab extends string>(source: StripSource<Card, Tab>) => {
  const tab = ref(source.tab) as Ref<Tab>
  const cards = shallowReactive<Card[]>([])
  const checkedAt = shallowRef(new Date())
  /** Counts the opened tabs, so that a late answer for one tab is not added to the next. */
  const turn = ref(0)
  const leaving = shallowReactive(new Map<number, Card>())
  let loaded: Fetched<Card[]>['pagination'] = {}

  const placeOf = (id: number) => cards.findIndex(card => Number(card.id) === Number(id))
  /** A card that is already visible keeps its place. */
  const put = (given: Card[]) => {
    for (const card of given) {
      const place = placeOf(card.id)
      if (place < 0) cards.push(card)
      else cards[place] = card
    }
  }

  const remove = async (id: number) => {
    const current = turn.value
    leaving.set(id, cards[placeOf(id)])
    await promiseTimeout(farewell)
    if (current === turn.value && leaving.has(id)) cards.splice(placeOf(id), 1)
  }

  const load = async (state: LoadHandler) => {
    const { current_page = 0, last_page } = loaded
    if (current_page && current_page === last_page) return state.complete()
    const current = turn.value
    const answer = await source.page(tab.value, current_page + 1).catch(() => undefined)
    if (current !== turn.value) return
    if (!answer) return state.error()
    put(answer.data)
    loaded = answer.pagination
    if (loaded.current_page === loaded.last_page) state.complete()
    else state.loaded()
  }

  /** Loads the tab again. */
  const restart = () => {
    cards.length = 0
    leaving.clear()
    loaded = {}
    turn.value++
  }
  const choose = (wanted: Tab) => {
    if (wanted === tab.value) return
    tab.value = wanted
    restart()
  }

  /** The server may report a change twice, or a state from before the user's own latest change. */
  const isNews = (card: Card) => {
    const left = leaving.get(card.id)
    const known = (left ?? cards[placeOf(card.id)])?.updated_at
    if (known && card.updated_at && card.updated_at <= known) return false
    return !left || Boolean(source.waits?.(card))
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  let left = false
  let looking = false
  const look = async () => {
    if (looking) return
    looking = true
    const current = turn.value
    const changed = await source.changes(checkedAt.value.toISOString(), tab.value).catch(() => undefined)
    looking = false
    if (left) return
    if (changed && current === turn.value) {
      checkedAt.value = new Date()
      const news = changed.filter(isNews)
      for (const { id } of news) leaving.delete(id)
      put(news)
      if (news.length) source.arrived?.(news)
    }
  }
  const follow = async () => {
    await look()
    if (!left) timer = setTimeout(follow, pause)
  }
  useRenewal(look)
  onMounted(() => (timer = setTimeout(follow, pause)))
  onBeforeUnmount(() => {
    left = true
    clearTimeout(timer)
  })

  return reactive({ tab, cards, checkedAt, turn, leaving, load, choose, restart, put, remove })
}

export type CardStripState<Card extends StripCard, Tab extends string> = ReturnType<typeof useCardStrip<Card, Tab>>
