/** The texts of the pages before the login. */
export default import.meta.glob('../../locales/en/{shared,auth,seo}.json', { eager: true, import: 'default' })
