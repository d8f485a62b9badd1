import { expect, test } from 'vitest'
import { markupCleaner } from './page-markup'

/** Event attributes are dangerous only outside quotes; inside them they are plain text. */
const couldRun = /<(script|object|embed|base|meta|link)|<[a-z]("[^"]*"|[^">])*\son\w+=|srcdoc|script:|data:/i

const cleaned = (html: string) => markupCleaner()(html)

test.each([
  '<ScRiPt src=//x></ScRiPt >',
  '<svg><script>f()</script></svg>',
  '<img src=x onerror=f()>',
  '<svg/onload=f()>',
  '<video><source onerror=f()></video>',
  '<details open ontoggle=f()>x</details>',
  '<body onload=f()><p>x</p>',
  '<a href="javascript:f()">x</a>',
  '<a href=" &#1;java&#9;scr&#10;ipt&colon;f()">x</a>',
  '<svg><a xlink:href="javascript:f()"><text>x</text></a></svg>',
  '<svg><a><animate attributeName="href" values="#;javascript:f()"/></a></svg>',
  '<svg><a><set attributeName=href to="javascript:f()"/></a></svg>',
  '<form action="javascript:f()"><button>x</button></form>',
  '<form><button formaction="javascript:f()">x</button></form>',
  '<iframe src="javascript:f()"></iframe>',
  '<iframe srcdoc="<script>f()</script>"></iframe>',
  '<iframe src="data:text/html,<script>f()</script>"></iframe>',
  '<object data="x.html"></object>',
  '<embed src="x.swf">',
  '<base href="//x/">',
  '<meta http-equiv=refresh content="0;url=javascript:f()">',
  '<link rel=stylesheet href=//x>',
  '<template><img src=x onerror=f()></template>',
  '<div><template shadowrootmode=open><script>f()</script></template></div>',
  '<noscript><p title="</noscript><img src=x onerror=f()>"></noscript>',
  '<noscript><select><img src=x onerror=f()></select></noscript>',
  '<style><img src=x onerror=f()></style>',
  '<style><img src="</style><p title="><img src=q onerror=f() y=">x</p>',
  '<svg></p><style><a id="</style><img src=1 onerror=f()>">',
  '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=f()&gt;">',
])('takes out what could run: %s', html => {
  expect(cleaned(html)).not.toMatch(couldRun)
})

test.each([
  '<h2 class="display-5 lc-block" editable="inline" lc-helper="x" dpb-i18n-id="m-1">We sell <b>desks</b> &amp; chairs</h2>',
  '<my-card some-thing="1" @click="x" :b="2" _x="3">x</my-card>',
  '<style>.a > .b::after { content: "\\201c" } @media (400px < width) { .a { color: red } }</style>',
  `<style>.a{background:url("data:image/svg+xml,<svg viewBox='0 0 4 4'><path d='M0 0h4'/></svg>")}</style>`,
  '<div style="background-image: url(&quot;/files/b%27c.png&quot;) !important; --x: 1">x</div>',
  '<svg viewBox="0 0 4 4"><defs><linearGradient id="g"></linearGradient></defs><path d="M0 0h4"></path></svg>',
  '<svg><use xlink:href="#i"></use><animate attributeName="opacity" values="0;1"></animate></svg>',
  '<svg><foreignObject><p>x</p></foreignObject></svg>',
  '<video autoplay="" muted="" poster="/a.jpg"><source src="/a.mp4" type="video/mp4"></video>',
  '<iframe src="https://maps.example/embed?q=1&amp;z=2" style="border:0" allowfullscreen=""></iframe>',
  '<a href="mailto:a@b.example" target="_blank">x</a><a href="#">y</a><a href="tel:+201">z</a>',
  '<img src="data:image/png;base64,iVBORw0KGgo=" alt="a &gt; b" srcset="/a.png 1x, /b.png 2x">',
  '<form action="/send"><input name="email" required=""><select><option selected="">1</option></select></form>',
  '<button data-bs-toggle="popover" data-bs-content="&lt;b&gt;Hi&lt;/b&gt;">x</button>',
  '<td>a cell alone</td><td>b</td>',
  '<p dir="rtl" lang="ar">نصنع المكاتب&nbsp;!</p>',
  '<code>&lt;script&gt;f()&lt;/script&gt;</code> 1 &lt; 2',
  '<!-- section --><p title="JavaScript: an introduction">x</p>',
  '<pre>a\n  b</pre><math><mi>x</mi></math>',
  '<picture><source srcset="/a.webp"><img src="/a.jpg" alt=""></picture><details open=""></details>',
])('leaves the rest alone: %s', html => expect(cleaned(html)).toBe(html))

test.each([
  ['<style>@media (400px<width) { .a { color: red } }</style>', '(400px< width)'],
  ['<img alt="5<b" src="/a.png">', 'alt="5&lt; b" src="/a.png"'],
])('keeps what only looks like the beginning of a tag: %s', (html, kept) => expect(cleaned(html)).toContain(kept))

test('gives up on texts that together stand for endless elements', () => {
  const swelling = '<p>' + Array.from({ length: 500 }, (_, id) => `<b id=${id}>`).join('') + '<p>x'.repeat(50)
  const clean = markupCleaner()
  expect(clean(swelling)).toContain('<p>')
  expect(() => Array.from({ length: 5 }, () => clean(swelling))).toThrow(RangeError)
  const many = '<a '.repeat(100_001)
  for (const text of [`<style>${many}</style>`, `<!--${many}-->`, `<p title="${many.replaceAll('<', '&lt;')}">`])
    expect(() => cleaned(text)).toThrow(RangeError)
})
