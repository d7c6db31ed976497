import { isGroup, newGroup, newStep, type EditorNode, type TaskGroup } from './nodes'

/** Finds, adds, moves, renames and removes nodes of the tree. */

/** A gap in a group: before the child with this index, or after the last one */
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

/** Null for the root, and for a node that isn't in the tree */
export function findSlot(tree: EditorNode | null, node: EditorNode): Slot | null {
  if (!isGroup(tree)) return null
  const index = tree.children.findIndex(({ id }) => id === node.id)
  if (index >= 0) return { group: tree, index }
  for (const child of tree.children) {
    const found = findSlot(child, node)
    if (found) return found
  }
  return null
}

/** The structural root isn't needed any more when it has only one child left. */
const withoutFrame = (tree: EditorNode): EditorNode =>
  isGroup(tree) && tree.structuralRoot && tree.children.length === 1 ? tree.children[0]! : tree

/** The `with…` functions below change the tree and return its root, which may be another node now. */

export function withPeerGroup(tree: EditorNode, node: TaskGroup): EditorNode {
  const current = findSlot(tree, node)
  if (!current) return { ...newGroup([tree, newGroup()]), structuralRoot: true }
  current.group.children.splice(current.index + 1, 0, newGroup())
  return tree
}

export function withoutNode(tree: EditorNode, node: EditorNode): EditorNode | null {
  const current = findSlot(tree, node)
  if (!current) return null
  current.group.children.splice(current.index, 1)
  return withoutFrame(tree)
}

/** False for the root, for a gap inside the node itself, and for the two gaps beside it, which wouldn't move it */
export function canMove(tree: EditorNode, node: EditorNode, { group, index }: Slot): boolean {
  const current = findSlot(tree, node)
  if (!current || findNode(node, group.id)) return false
  return current.group.id !== group.id || (index !== current.index && index !== current.index + 1)
}

export function withMovedNode(tree: EditorNode, node: EditorNode, slot: Slot): EditorNode {
  const current = findSlot(tree, node)
  if (!current || !canMove(tree, node, slot)) return tree
  current.group.children.splice(current.index, 1)
  const isMovedDown = current.group.id === slot.group.id && current.index < slot.index
  slot.group.children.splice(slot.index - Number(isMovedDown), 0, node)
  return withoutFrame(tree)
}

export const addChild = (group: TaskGroup, kind: EditorNode['kind']) =>
  group.children.push(kind === 'GROUP' ? newGroup() : newStep())

/**
 * Renames a group, and its only step if that had the same name. The group and the one around it then no longer belong
 * to an exercise of the library.
 */
export function renameTaskGroup(group: TaskGroup, name: string, parent: TaskGroup | null) {
  if (name === (group.name ?? '')) return
  const [only, another] = group.children
  if (only && !another && !isGroup(only) && (only.name ?? '') === (group.name ?? '')) only.name = name
  group.name = name
  group.exerciseId = null
  if (parent) parent.exerciseId = null
}
