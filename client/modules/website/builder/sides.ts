import { reactive } from 'vue'

/** Whether there is room for the sides beside the page. On a phone there is not. */
const fitBeside = matchMedia('(min-width: 992px)').matches

const sides = reactive({
  leftSideCollapsed: !fitBeside,
  rightSideCollapsed: !fitBeside,
  toggleSide(side: 'left' | 'right') {
    const name = `${side}SideCollapsed` as const
    sides[name] = !sides[name]
  },
  /** On narrow screens the list of sections covers the page, so it is closed after a section was inserted. */
  uncoverPage() {
    sides.leftSideCollapsed ||= !fitBeside
  },
})

export const useDpbSides = () => sides
