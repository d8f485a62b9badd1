/** The texts of the pages before the login. */
export default import.meta.glob('../../locales/ar/{shared,auth,seo}.json', { eager: true, import: 'default' })
