import { isGroup, newGroup, newStep, type EditorNode, type TaskGroup } from './nodes'

/** Where nodes stand in the tree, and how they change places. */

/** Before the child of that index, or after the last one */
export interface Slot {
  group: TaskGroup
  index: number
}

export function findNode(tree: EditorNode | null, id: string): EditorNode | null {
  if (!tree || tree.id === id) return tree
  for (const child of tree.children ?? []) {
    const found = findNode(child, id)
    if (found) return found
  }
  return null
}

/** Null for the root */
export function placeOf(tree: EditorNode | null, node: EditorNode): Slot | null {
  if (!isGroup(tree)) return null
  const index = tree.children.findIndex(({ id }) => id === node.id)
  if (index >= 0) return { group: tree, index }
  for (const child of tree.children) {
    const place = placeOf(child, node)
    if (place) return place
  }
  return null
}

/** What stands side by side at the top needs no frame once it is alone. */
const withoutFrame = (tree: EditorNode): EditorNode =>
  isGroup(tree) && tree.structuralRoot && tree.children.length === 1 ? tree.children[0]! : tree

/** Each answers the tree's root, which may be another one now. */

export function withPeerGroup(tree: EditorNode, node: TaskGroup): EditorNode {
  const place = placeOf(tree, node)
  if (!place) return { ...newGroup([tree, newGroup()]), structuralRoot: true }
  place.group.children.splice(place.index + 1, 0, newGroup())
  return tree
}

export function withoutNode(tree: EditorNode, node: EditorNode): EditorNode | null {
  const place = placeOf(tree, node)
  if (!place) return null
  place.group.children.splice(place.index, 1)
  return withoutFrame(tree)
}

/** Not into itself, and not to where it stands already */
export function canMove(tree: EditorNode, node: EditorNode, { group, index }: Slot): boolean {
  const place = placeOf(tree, node)
  if (!place || findNode(node, group.id)) return false
  return place.group.id !== group.id || (index !== place.index && index !== place.index + 1)
}

export function withMoved(tree: EditorNode, node: EditorNode, slot: Slot): EditorNode {
  const place = placeOf(tree, node)
  if (!place || !canMove(tree, node, slot)) return tree
  place.group.children.splice(place.index, 1)
  const isMovedDown = place.group.id === slot.group.id && place.index < slot.index
  slot.group.children.splice(slot.index - Number(isMovedDown), 0, node)
  return withoutFrame(tree)
}

export const addChild = (group: TaskGroup, kind: EditorNode['kind']) =>
  group.children.push(kind === 'GROUP' ? newGroup() : newStep())

/**
 * The one set of an exercise follows its group's name. Another name is another exercise than the library's, for the
 * group and for the one around it.
 */
export function rename(group: TaskGroup, name: string, parent: TaskGroup | null) {
  if (name === (group.name ?? '')) return
  const [only, another] = group.children
  if (only && !another && !isGroup(only) && (only.name ?? '') === (group.name ?? '')) only.name = name
  group.name = name
  group.exerciseId = null
  if (parent) parent.exerciseId = null
}
