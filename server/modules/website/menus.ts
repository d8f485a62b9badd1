/*
 * Serves the website's menu as a tree and lets its items be changed one by one. Items are stored
 * flat, with a `parent_id` and an `order`, and `tree` nests them on reading. The checks before
 * saving keep this possible, as no item may end up below itself. Deleting an item moves those
 * below it up to its place.
 */
import { groupsOf } from '@contract/groups'
import { asc, eq } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { one, only, record, type RecordOf, type Sent } from '../../core/record'
import { resource } from '../../core/resource'
import { changing, pageRecord } from './pages'
import { webMenus, type WebMenuRow } from './tables'
import { texts } from './texts'
import { inCallersLanguage, readTranslated, translations } from './translations'

export const menusPath = 'modules/web/menus'

const menuRecord = record(webMenus, {
  translations: translations(({ label }: WebMenuRow, locale) => ({ label: label[locale] })),
  label: inCallersLanguage('label'),
  page: one('page_id', () => only(pageRecord, ['id', 'title'])),
})

type Item = RecordOf<typeof webMenus, typeof menuRecord.fields>
/** In the list, an item contains the items below it. */
interface ItemWithChildren extends Item {
  /**
   * Missing, and not empty, when nothing lies below the item.
   */
  children?: ItemWithChildren[]
}
export type WebMenu = Sent<ItemWithChildren>

/**
 * Browsers ignore blanks and line breaks in an address. Without removing them, a forbidden scheme could stay unnoticed.
 */
const isLink = (link: string) => {
  // Removes the characters from NUL to the blank, so `java\nscript:x` is recognised as
  // `javascript` and refused. An address without a scheme, such as `/about`, passes.
  const scheme = /^([a-z][a-z0-9+.-]*):/i.exec(link.replace(/[\0- ]/g, ''))?.[1]
  return !scheme || /^(https?|mailto|tel)$/i.test(scheme)
}

/** Whether the item is at this place or above it. It cannot be moved there then. */
const isAbove = async ({ db }: Context, id: number, place: number | null) => {
  // Climbs from the new place to the top. With 5 below 3 and 3 below 1, moving 1 below 5 visits 5,
  // 3 and 1 and is found. The item itself as its own place is found at the first step, and null
  // ends at once.
  const items = await db.select({ id: webMenus.id, parent_id: webMenus.parent_id }).from(webMenus)
  const parents = new Map(items.map(item => [item.id, item.parent_id]))
  for (let at: number | null | undefined = place; at; at = parents.get(at)) if (at === id) return true
  return false
}

/**
 * Listing is left out because `tree` answers at the same path.
 */
const items = resource(menusPath, menuRecord, {
  methods: ['get', 'create', 'update', 'delete'],
  fields: ['is_active', 'is_external', 'page_id', 'external_link', 'parent_id', 'order'],
  rights: { create: changing, update: changing, delete: changing },
  complete: ({ body }, values, before) =>
    (values.label = readTranslated(body.translations, 'label', before?.label).text),
  async check(context, values, before) {
    // Judges the item as it will be after saving, so an update that sends only a label is not
    // asked for its page again.
    const { is_external, page_id } = { ...before, ...values }
    // Has to come before `isAbove` reads the menu. Otherwise two moves at once, A below B and B
    // below A, could both pass and together form a loop.
    if (values.parent_id) await takeTurns(context, 'the menu')
    return {
      ...readTranslated(context.body.translations, 'label', before?.label).errors,
      ...(!is_external && !page_id && { page_id: 'required' }),
      ...(values.external_link && !isLink(values.external_link) && { external_link: 'wrong' }),
      ...(before &&
        values.parent_id &&
        (await isAbove(context, before.id, values.parent_id)) && { parent_id: texts.below_itself }),
    }
  },
  async remove({ db }, { id, parent_id, order }) {
    // Comes before the deletion, while the items can still be found by their parent. They share
    // the order of the deleted item, so among themselves they are then sorted by id.
    await db.update(webMenus).set({ parent_id, order }).where(eq(webMenus.parent_id, id))
    await db.delete(webMenus).where(eq(webMenus.id, id))
  },
})

/** The top items, each with those below it. */
const tree = async (context: Context) => {
  // Sorted before grouping, so that the items below one parent are already in order.
  const all: ItemWithChildren[] = await menuRecord.select(context, undefined, [asc(webMenus.order), asc(webMenus.id)])
  const below = groupsOf(all, item => item.parent_id)
  // The groups hold the same objects as `all`, so a single pass connects the tree to any depth.
  for (const item of all) if (below.has(item.id)) item.children = below.get(item.id)
  return below.get(null) ?? []
}

export default [...items, get(menusPath, async context => ({ data: await tree(context) }))]
