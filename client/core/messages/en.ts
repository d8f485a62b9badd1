/** What the pages before the login show. */
export default import.meta.glob('../../locales/en/{shared,auth,seo}.json', { eager: true, import: 'default' })
