import type { ThemeCommonVars } from 'naive-ui'

type Palette = Record<string, string | undefined>
/** The value of the setting `general.app_colors`. */
export type AppColors = Record<string, Palette>

const fixed: Palette = { primaryColor: '#18A058FF', primaryColorHover: '#36AD6AFF', primaryColorPressed: '#0C7A43FF' }

const names = [
  ['primaryColor', 'clearColor', 'infoColor', 'successColor', 'warningColor', 'errorColor'].flatMap(name =>
    [name, `${name}Hover`, `${name}Pressed`, `${name}Suppl`].filter(shade => shade !== 'clearColorSuppl'),
  ),
  ['bodyColor', 'baseColor', 'textColorBase', 'textColor1', 'textColor2', 'textColor3', 'textColorDisabled'],
].flat()

const placeOf = (name: string) => (names.includes(name) ? names.indexOf(name) : names.length)

/** The database does not keep the order of the colours, so they are sorted here. */
export const inOrder = (colors: AppColors): AppColors =>
  Object.fromEntries(
    Object.entries(colors).map(([category, palette]) => [
      category,
      Object.fromEntries(Object.entries(palette).sort(([one], [other]) => placeOf(one) - placeOf(other))),
    ]),
  )

/** Some colours are fixed. The others are the current colours of the interface. */
export const defaultColors = (theme: ThemeCommonVars): AppColors => ({
  common: Object.fromEntries(names.map(name => [name, fixed[name] ?? (theme as unknown as Palette)[name]])),
})
