import type { WebPage } from '@server/modules/website/content'
import type { WebMenu } from '@server/modules/website/menus'
import type { ListedWebPage } from '@server/modules/website/pages'
import type { AnyRecord, Id } from '@/core/crud'
import { withoutFileHost, type Answer } from '@/core/http'
import { appStore, collection } from '@/core/store'

export type { ListedWebPage, WebMenu, WebPage }

/** What the page builder publishes: the texts of all languages are one JSON text. */
export interface WebPageContent {
  id: Id
  view: string
  style: string
  translations: string
  /** The publication on which this one builds; without it, it replaces whatever is there. */
  content_version?: number
}

export const useWebsiteStore = appStore(
  'website',
  'modules/web',
  {
    web_pages: collection<ListedWebPage>({ path: '/pages' }),
    web_menus: collection<WebMenu>({ path: '/menus' }),
  },
  ({ web_pages }) => {
    /** The server has made the former main page an internal one. */
    const followed = async (saving: Promise<ListedWebPage>) => {
      const saved = await saving
      if (saved.is_main) for (const row of web_pages.list.data) row.is_main = row.id === saved.id
      return saved
    }
    return {
      /** A page of the loaded list comes without its content; with `force` the server is asked for both. */
      getWebPage: <Force extends boolean = false>(id: Id, params?: AnyRecord, force?: Force) =>
        web_pages.get(id, params, { forceFetch: force }) as Promise<unknown> as Promise<
          Force extends true ? WebPage : ListedWebPage
        >,
      storeWebPage: (page: AnyRecord) => followed(web_pages.store(page)),
      updateWebPage: (page: AnyRecord) => followed(web_pages.update(page)),
      /** The list knows nothing of the content. */
      async updateWebPageContent(content: WebPageContent): Promise<{ content_version: number }> {
        const address = `${web_pages.address}/${content.id}/content`
        content.id = `${content.id}/content`
        // Whoever publishes is asked what to do about another's publication.
        const silent = (answer?: Answer) => Boolean(answer?.data?.stale)
        return (await web_pages.client.put(address, withoutFileHost(content), { silent })).data.data
      },
    }
  },
)
