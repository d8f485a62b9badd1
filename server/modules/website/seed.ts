/*
 * Fills a sample company's website as the member mona: four pages first, then a menu of six items.
 * Each page takes two calls, one that creates it with its settings and one that stores its content
 * under the new id. The ids are gathered by slug on the way, because the menu items name their
 * pages by id and so can only follow the pages.
 */
import type { Seeding } from '../../core/seeding'
import { menusPath } from './menus'
import { pagesPath } from './pages'
import about from './sample/about.json'
import careers from './sample/careers.json'
import home from './sample/home.json'
import products from './sample/products.json'

/** The result of the page builder, with the page's settings. */
const pages = [
  {
    slug: 'home',
    is_main: true,
    title: { en: 'Home', ar: 'الرئيسية' },
    description: { en: 'Computers, furniture and supplies for your office', ar: 'أجهزة وأثاث ومستلزمات لمكتبك' },
    content: home,
  },
  {
    slug: 'products',
    title: { en: 'Products', ar: 'المنتجات' },
    description: { en: 'More than four hundred products for offices', ar: 'أكثر من أربعمائة منتج للمكاتب' },
    content: products,
  },
  {
    slug: 'about-us',
    title: { en: 'About us', ar: 'من نحن' },
    description: { en: 'Who we are and how we began', ar: 'من نحن وكيف بدأنا' },
    content: about,
  },
  { slug: 'careers', published: false, title: { en: 'Careers', ar: 'الوظائف' }, content: careers },
]

/**
 * Calls the function once for each language: for the first menu item this gives { en: { label:
 * 'Home' }, ar: { label: 'الرئيسية' } }.
 */
const inBoth = <Entry>(entryOf: (locale: 'en' | 'ar') => Entry) => ({ en: entryOf('en'), ar: entryOf('ar') })

export const sample = async ({ as, grant, daysAgo }: Seeding) => {
  // Must come before the first request, because changes to pages and menus are refused without
  // this right.
  await grant('mona', { web: ['web_customize_website'] })

  const ids: Record<string, number> = {}
  for (const [index, { title, description, content, ...settings }] of pages.entries()) {
    // The four pages fall 90, 65, 40 and 15 days back, all before the menu at 14 days. A fifth
    // page would get 90 - 100 = -10, a day in the future.
    const mona = as('mona', { on: daysAgo(90 - 25 * index) })
    // A page without a description, such as careers, gets an undefined seo in both languages.
    const translations = inBoth(locale => ({
      title: title[locale],
      seo: description && { description: { name: 'description', content: description[locale] } },
    }))
    const { id } = await mona.post(pagesPath, { ...settings, translations })
    // The texts go as JSON text, because the content endpoint refuses them as an object.
    await mona.put(`${pagesPath}/${id}/content`, { ...content, translations: JSON.stringify(content.translations) })
    ids[settings.slug] = id
  }

  const mona = as('mona', { on: daysAgo(14) })
  const addItem = (en: string, ar: string, more: object) => {
    const label = { en, ar }
    return mona.post(menusPath, { translations: inBoth(locale => ({ label: label[locale] })), ...more })
  }
  await addItem('Home', 'الرئيسية', { page_id: ids.home })
  await addItem('Products', 'المنتجات', { page_id: ids.products })
  // The answer is kept because the next two items hang below this one and need its id.
  const company = await addItem('Company', 'الشركة', { page_id: ids['about-us'] })
  await addItem('About us', 'من نحن', { page_id: ids['about-us'], parent_id: company.id })
  // The page is unpublished, so its menu item is switched off too.
  await addItem('Careers', 'الوظائف', { page_id: ids.careers, parent_id: company.id, is_active: false })
  await addItem('Map', 'الخريطة', { is_external: true, external_link: 'https://maps.example/nile-trading' })
}
