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
  /** Where the sections lie over the page, they make room for what has been inserted. */
  uncoverPage() {
    sides.leftSideCollapsed ||= !fitBeside
  },
})

export const useDpbSides = () => sides
