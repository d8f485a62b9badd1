import { reactive } from 'vue'

/** On a phone the sides would leave nothing of the page. */
const fitBeside = matchMedia('(min-width: 992px)').matches

const sides = reactive({
  leftSideCollapsed: !fitBeside,
  rightSideCollapsed: !fitBeside,
  toggleSide(side: 'left' | 'right') {
    const name = `${side}SideCollapsed` as const
    sides[name] = !sides[name]
  },
})

export const useDpbSides = () => sides
