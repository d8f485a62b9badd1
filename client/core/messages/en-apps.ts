export default import.meta.glob(['../../locales/en/*.json', '!../../locales/en/{shared,auth,seo}.json'], {
  eager: true,
  import: 'default',
})
