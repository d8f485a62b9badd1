import type { WebPage } from '@server/modules/website/content'
import type { WebMenu } from '@server/modules/website/menus'
import type { ListedWebPage } from '@server/modules/website/pages'
import type { AnyRecord, Id } from '@/core/crud'
import { withoutFileHost, type Answer } from '@/core/http'
import { appStore, collection } from '@/core/store'

export type { ListedWebPage, WebMenu, WebPage }

/** What the page builder publishes. `translations` contains the texts of all languages as JSON. */
export interface WebPageContent {
  id: Id
  view: string
  style: string
  translations: string
  /** The version on which this content is based. Without it, the content replaces any other version. */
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
    /** There is only one main page, so the server has changed the one before. */
    const followed = async (saving: Promise<ListedWebPage>) => {
      const saved = await saving
      if (saved.is_main) for (const row of web_pages.list.data) row.is_main = row.id === saved.id
      return saved
    }
    return {
      /** The pages in the list have no content. With `force` the server is asked for the page with its content. */
      getWebPage: <Force extends boolean = false>(id: Id, params?: AnyRecord, force?: Force) =>
        web_pages.get(id, params, { forceFetch: force }) as Promise<unknown> as Promise<
          Force extends true ? WebPage : ListedWebPage
        >,
      storeWebPage: (page: AnyRecord) => followed(web_pages.store(page)),
      updateWebPage: (page: AnyRecord) => followed(web_pages.update(page)),
      /** Changes only the content, so the list stays as it is. */
      async updateWebPageContent(content: WebPageContent): Promise<{ content_version: number }> {
        const address = `${web_pages.address}/${content.id}/content`
        content.id = `${content.id}/content`
        // If somebody else has published meanwhile, the builder asks the user what to do, so no error is shown here.
        const silent = (answer?: Answer) => Boolean(answer?.data?.stale)
        return (await web_pages.client.put(address, withoutFileHost(content), { silent })).data.data
      },
    }
  },
)
