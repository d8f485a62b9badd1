import { expect, test } from 'vitest'
import { cleanStyle } from './markup'

test.each([
  ['color: red; background-position: 0 0; font-family: "Doravador"', undefined],
  ['position:fixed;inset:0;color:red', 'inset:0;color:red'],
  ['color:red;POSITION : absolute; z-index:9', 'color:red'],
  ['posi\\74ion:fixed', ''],
  ['/*;:*/position/**/:fixed', ''],
  ['@x{}position:fixed', ''],
])('a text keeps its looks, but covers nothing: %s', (style, kept = style) => expect(cleanStyle(style)).toBe(kept))
