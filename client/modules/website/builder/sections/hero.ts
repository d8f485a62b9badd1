export default [
  {
    name: 'Hero 1',
    markup:
      '<section class="py-5"><div class="container"><div class="lc-block"><h1 editable="inline">Hello</h1></div></div></section>',
  },
]
