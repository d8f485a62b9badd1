import { computed, reactive, ref, shallowReactive } from 'vue'
import type { Id } from '@/core/crud'

/** This number in place of a parent's id returns the top level. */
export const topLevel = -1

/** Reads a node again for its form. The server returns only whole levels, so the node is searched in its level. */
export const reloadNode = async <Node extends { id: Id; parent_id?: Id | null }>(
  load: (parentId: Id) => Promise<Node[]>,
  node?: Node,
) => node && (await load(node.parent_id ?? topLevel)).find(({ id }) => id === node.id)

interface LazyTreeOptions<Node> {
  /** Loads the nodes directly below the one with this id. */
  load: (parentId: Id) => Promise<Node[]>
  isLeaf: (node: Node) => unknown
  /** Opening a node closes the others on its level. */
  accordion?: boolean
}

export interface TreeLine<Node> {
  node: Node
  parent?: Node
  depth: number
  leaf: boolean
  open: boolean
  loading: boolean
}

/** A tree as a list of its visible lines. Each level is loaded when it is first opened. */
export const useLazyTree = <Node extends { id: Id }>({ load, isLeaf, accordion }: LazyTreeOptions<Node>) => {
  const levels = shallowReactive(new Map<Id, Node[]>())
  const opened = reactive(new Set<Id>())
  /** The latest request for each level. Answers to earlier requests are ignored. */
  const asked = shallowReactive(new Map<Id, Promise<unknown>>())
  const failed = ref(false)
  const quiet = ref(false)

  const fetchLevel = async (id: Id) => {
    const request = load(id).catch(() => undefined)
    asked.set(id, request)
    const nodes = await request
    if (asked.get(id) !== request) return
    asked.delete(id)
    if (id === topLevel) failed.value = !nodes
    if (nodes) levels.set(id, nodes)
    else if (!levels.has(id)) opened.delete(id)
  }

  const linesUnder = (parent: Node | undefined, depth: number, closedToo = false): TreeLine<Node>[] =>
    (levels.get(parent?.id ?? topLevel) ?? []).flatMap(node => {
      const open = opened.has(node.id)
      const line = {
        node,
        parent,
        depth,
        open,
        leaf: Boolean(isLeaf(node)),
        loading: !quiet.value && asked.has(node.id),
      }
      return [line, ...(open || closedToo ? linesUnder(node, depth + 1, closedToo) : [])]
    })
  const lines = computed(() => linesUnder(undefined, 0))
  /** Includes nodes below closed levels. */
  const loaded = computed(() => linesUnder(undefined, 0, true))

  const toggle = async ({ node, parent, leaf }: TreeLine<Node>) => {
    if (leaf || opened.delete(node.id)) return
    if (accordion) for (const { id } of levels.get(parent?.id ?? topLevel) ?? []) opened.delete(id)
    opened.add(node.id)
    if (!levels.has(node.id)) await fetchLevel(node.id)
  }

  /**
   * Loads the visible levels again and forgets all others. First opens `showing`, for example the parent of a new node.
   */
  const refresh = async (showing?: Id | null) => {
    if (showing) opened.add(showing)
    const inSight = [topLevel, ...lines.value.filter(({ open }) => open).map(({ node }) => node.id)]
    for (const kept of [levels, opened, asked]) for (const id of kept.keys()) if (!inSight.includes(id)) kept.delete(id)
    await Promise.all(inSight.map(fetchLevel))
  }

  /** The same in the background, after a change. */
  const renew = async (showing?: Id | null) => {
    quiet.value = true
    await refresh(showing)
    quiet.value = false
  }

  return { lines, loaded, loading: computed(() => !quiet.value && asked.has(topLevel)), failed, toggle, refresh, renew }
}
