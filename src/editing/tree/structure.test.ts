/*
 * Tests moving, adding, removing and renaming nodes in the edited tree. Results are compared as
 * outlines, which show names and nesting, and by identity or id where the node itself has to
 * survive. Moves and removals change the tree in place but may return another root, so the random
 * test goes on with the returned one.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../../service/random.ts'
import { isGroup, newGroup, newStep, type EditorNode, type TaskGroup } from './nodes'
import { canMove, findSlot, renameTaskGroup, withMovedNode, withoutNode, withPeerGroup } from './structure'

const named = <Node extends EditorNode>(node: Node, name: string) => Object.assign(node, { name })
const step = (name: string) => named(newStep(), name)
const group = (name: string, ...children: EditorNode[]) => named(newGroup(children), name)

const nodesIn = (tree: EditorNode): EditorNode[] => [tree, ...(tree.children ?? []).flatMap(nodesIn)]
/** a(b c(d)) */
const outline = ({ name, children }: EditorNode): string =>
  (name ?? '·') + (children ? `(${children.map(outline).join(' ')})` : '')

test('after random moves, every node is still in the tree exactly once', () => {
  const random = seededRandom(3)
  let tree: EditorNode = group(
    'a',
    step('b'),
    group('c', step('d'), group('e')),
    group('f', step('g')),
    step('h'),
  )
  const all = nodesIn(tree).length
  let moves = 0
  for (let round = 0; round < 400; round += 1) {
    // The pick may be the root, or `into` may lie inside the picked node; `canMove` has to refuse
    // both.
    const node = random.pick(nodesIn(tree))
    const into = random.pick(nodesIn(tree).filter(isGroup))
    const slot = { group: into, index: random.whole(0, into.children.length) }
    const isAllowed = canMove(tree, node, slot)
    const before = outline(tree)
    tree = withMovedNode(tree, node, slot)
    expect(new Set(nodesIn(tree).map(({ id }) => id)).size).toBe(all)
    // Holds both ways: a refused move changes nothing, and a move that would change nothing is
    // refused.
    expect(outline(tree) !== before).toBe(isAllowed)
    if (!isAllowed) continue
    moves += 1
    expect(findSlot(tree, node)!.group.id).toBe(into.id)
  }
  // Guards against a run in which nearly all moves were refused.
  expect(moves).toBeGreaterThan(50)
})

test('a dragged row lands in the gap where it was dropped', () => {
  const [a, b, c] = ['a', 'b', 'c'].map(step) as [EditorNode, EditorNode, EditorNode]
  const tree = group('t', a, b, c)
  const dropped = (node: EditorNode, index: number) =>
    outline(withMovedNode(tree, node, { group: tree, index }))
  // Index 1 is the gap right behind a, so nothing moves. Gaps are counted before the row is taken
  // out, hence 3 for the end.
  expect(dropped(a, 1)).toBe('t(a b c)')
  expect(dropped(a, 3)).toBe('t(b c a)')
  // The tree is b, c, a after the line before, and gap 1 lies between b and c.
  expect(dropped(a, 1)).toBe('t(b a c)')
})

test('several top-level groups share a structural root, which disappears when only one group is left', () => {
  const only = group('a', step('b'))
  const pair = withPeerGroup(only, only) as TaskGroup
  expect(outline(pair)).toBe('·(a(b) ·())')
  expect(withPeerGroup(pair, only)).toBe(pair)
  expect(outline(pair)).toBe('·(a(b) ·() ·())')
  const two = withoutNode(pair, pair.children[1]!)!
  // After the first removal, index 1 is the other empty group. Taking it out leaves one group,
  // which replaces the root.
  expect(withoutNode(two, pair.children[1]!)).toBe(only)
  expect(withoutNode(only, only)).toBeNull()
})

test('renaming an exercise from the library also renames its only set and removes the link to the library', () => {
  const squats = Object.assign(group('深蹲', step('深蹲')), { exerciseId: 'squat' })
  const session = Object.assign(group('力量', squats), { exerciseId: 'circuit' })
  renameTaskGroup(squats, '深蹲', session)
  // The same name doesn't count as a change, so the link stays.
  expect(squats.exerciseId).toBe('squat')
  renameTaskGroup(squats, '箱式深蹲', session)
  // The enclosing group loses its link as well, though its own name stays.
  expect([squats, session].map(({ exerciseId }) => exerciseId)).toEqual([null, null])
  expect(outline(session)).toBe('力量(箱式深蹲(箱式深蹲))')
})
