import type { Jodit } from 'jodit/esm/jodit.js'

export type Editor = Jodit

/** A form's settings that replace the editor's defaults. */
export interface EditorSettings {
  /** In pixels. The editor grows with its text. */
  height?: number
  /** Names of tools. "|" separates groups. */
  toolbar?: string[]
  /** In points. */
  fontSizes?: number[]
  /** Called when the editor is ready, to add listeners or functions. */
  setup?: (editor: Editor) => void
}

const groups = (text: string) => text.split(' ')

export const defaultSettings = {
  height: 500,
  toolbar: groups(
    'undo redo | paragraph | font | fontsize | bold italic | align | eraser | left center right justify | ' +
      'indent outdent | ul ol | table deletetable | datetime | ltr rtl | source',
  ),
  fontSizes: [8, 9, 10, 11, 12, 14, 16, 18, 24, 36, 48, 64, 72],
}

export const shortToolbar = groups(
  'undo redo bold italic | align | ul ol | eraser | left center right justify | indent outdent',
)

export const fonts: Record<string, string> = {
  'andale mono, times': 'Andale Mono',
  'arial, helvetica, sans-serif': 'Arial',
  'arial black, avant garde': 'Arial Black',
  'book antiqua, palatino': 'Book Antiqua',
  'comic sans ms, sans-serif': 'Comic Sans MS',
  'courier new, courier': 'Courier New',
  'georgia, palatino': 'Georgia',
  helvetica: 'Helvetica',
  'impact, chicago': 'Impact',
  oswald: 'Oswald',
  symbol: 'Symbol',
  'tahoma, arial, helvetica, sans-serif': 'Tahoma',
  'terminal, monaco': 'Terminal',
  'times new roman, times': 'Times New Roman',
  'trebuchet ms, geneva': 'Trebuchet MS',
  'verdana, geneva': 'Verdana',
  webdings: 'Webdings',
  'wingdings, zapf dingbats': 'Wingdings',
}
