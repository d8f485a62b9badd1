/** What the pages before the login show. */
export default import.meta.glob('../../locales/ar/{shared,auth,seo}.json', { eager: true, import: 'default' })
