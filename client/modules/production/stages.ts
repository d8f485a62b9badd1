import { pricedLine } from '@contract/production'
import type { AnyRecord } from '@/core/crud'
import type { GoodsLine } from './fields'

export interface MaterialLine extends GoodsLine {
  total_cost?: number
}

/** A named group of materials. The server stores only the name, so no two stages can have the same one. */
export interface Stage {
  id: number
  name: string
  lines: MaterialLine[]
}

const mostStages = 100
let count = 0

export const stageOf = (name: string, lines: MaterialLine[] = []): Stage => ({ id: ++count, name, lines })

/** The stages of stored materials, in the order in which their names first appear. */
export const stagesOf = (items: AnyRecord[], standard: string): Stage[] => {
  const stages: Stage[] = []
  for (const { id, item, quantity, stage } of items) {
    const line = { id, item, quantity }
    const known = stages.find(({ name }) => name === stage)
    if (known) known.lines.push(line)
    else stages.push(stageOf(stage, [line]))
  }
  return stages.length ? stages : [stageOf(standard)]
}

/** Adds a stage after the given one. If the name is taken, it gets a number. */
export const addStage = (stages: Stage[], after: number, name: string) => {
  if (stages.length >= mostStages) return
  let free = name
  for (let number = 2; stages.some(stage => stage.name === free); number++) free = `${name} ${number}`
  stages.splice(after + 1, 0, stageOf(free))
}

/** Removes a stage, unless it is the last one. */
export const removeStage = (stages: Stage[], index: number) => {
  if (stages.length > 1) stages.splice(index, 1)
}

/** Returns false if the name is empty or another stage has it. */
export const renameStage = (stages: Stage[], stage: Stage, name: string) => {
  if (!name.trim() || stages.some(other => other !== stage && other.name === name)) return false
  stage.name = name
  return true
}

export const costOf = ({ item, quantity }: GoodsLine) => pricedLine(quantity, item?.avg_cost)
