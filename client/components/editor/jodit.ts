import { Jodit } from 'jodit/esm/jodit.js'
import arabic from 'jodit/esm/langs/ar.js'
import * as modules from 'jodit/esm/modules/index.js'
import * as icons from 'jodit/esm/styles/icons/index.js'
import 'jodit/esm/plugins/index.js'
import 'jodit/esm/plugins/clean-html/clean-html.js'
import 'jodit/esm/plugins/indent/indent.js'
import 'jodit/esm/plugins/justify/justify.js'
import 'jodit/esm/plugins/resizer/resizer.js'
import 'jodit/esm/plugins/select-cells/select-cells.js'
import 'jodit/esm/plugins/select/select.js'
import 'jodit/esm/plugins/source/source.js'
import 'jodit/esm/plugins/tab/tab.js'

// Does the same as the package's own entry file, but without 25 unused languages. That makes it three times smaller.
for (const [name, drawing] of Object.entries(icons)) modules.Icon.set(name.replace('_', '-'), drawing)
const known: Record<string, unknown> = Jodit.modules
for (const [name, module] of Object.entries<any>(modules)) known[module.prototype?.className?.() ?? name] = module
Jodit.lang.ar = arabic

export { Jodit }
