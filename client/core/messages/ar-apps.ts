export default import.meta.glob(['../../locales/ar/*.json', '!../../locales/ar/{shared,auth,seo}.json'], {
  eager: true,
  import: 'default',
})
