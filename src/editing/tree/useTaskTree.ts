/*
 * Holds the tree that is being edited together with what its rows show or hide, and shares both
 * with the components below. `begin` exchanges the whole tree, for loading, creating and clearing.
 * Adding a peer, moving and removing change the tree in place and then store the root that the
 * structure functions return, because a frame around it may have appeared or gone.
 */
import { inject, provide, reactive, ref, type InjectionKey } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { useConfirmDialog } from '@/lib/confirm'
import { toast } from '@/lib/toast'
import { undoToastOptions } from '@/training/changing/entry-actions'
import { newGroup, newStep, type EditorNode, type TaskGroup } from './nodes'
import { readTree } from './stored-tree'
import { addChild, findSlot, withMovedNode, withoutNode, withPeerGroup, type Slot } from './structure'

/** The edited workout, and what can be done with its tree. Rows change the fields of their own node directly. */
function createTaskTree(activityType: () => string | null | undefined) {
  const root = ref<EditorNode | null>(null)
  const collapsed = reactive(new Set<string>())
  /** Groups that show their steps instead of the quick fields, also after they were moved */
  const withSteps = reactive(new Set<string>())
  const { confirm } = useConfirmDialog()

  // Both sets hold ids of the previous tree's groups, so they are emptied before the new tree is
  // shown.
  function begin(node: EditorNode | null) {
    collapsed.clear()
    withSteps.clear()
    root.value = node
  }

  /** Deletes without asking, but with an undo, because the button is easily pressed by accident. */
  function remove(node: EditorNode) {
    const before = root.value!
    const current = findSlot(before, node)
    root.value = withoutNode(before, node)
    // Read back from the ref, so that `undo` later compares the same reactive object.
    const after = root.value
    const undo = () => {
      // Undoing does nothing once the root is another one, for example after a different workout
      // was loaded.
      if (!current || root.value !== after) return
      current.group.children.splice(current.index, 0, node)
      // Matters if the removal left a structural root with one child: that child became the root,
      // and this brings back the frame with both.
      root.value = before
    }
    toast.success('已删除', undoToastOptions(undo))
  }

  return {
    root,
    collapsed,
    withSteps,
    activityType,
    show: (stored: TrainTaskNode | null) => begin(stored && readTree(stored)),
    create: (kind: EditorNode['kind']) => begin(kind === 'GROUP' ? newGroup() : newStep()),
    async clear() {
      const question = {
        title: '清空这节课的所有内容？',
        confirmText: '清空',
        variant: 'destructive',
      } as const
      if (await confirm(question)) begin(null)
    },
    // `delete` returns false if the id wasn't in the set, and only then is it added.
    toggle: ({ id }: EditorNode) => collapsed.delete(id) || collapsed.add(id),
    parentOf: (node: EditorNode) => findSlot(root.value, node)?.group ?? null,
    addChild(group: TaskGroup, kind: EditorNode['kind']) {
      // Opens the group first, so that the new child isn't added out of sight.
      collapsed.delete(group.id)
      addChild(group, kind)
    },
    addPeer(group: TaskGroup) {
      // For the root itself the result is a new structural root that holds the old one and an
      // empty group.
      root.value = withPeerGroup(root.value!, group)
    },
    move(node: EditorNode, slot: Slot) {
      root.value = withMovedNode(root.value!, node, slot)
    },
    remove,
  }
}

export type TaskTree = ReturnType<typeof createTaskTree>
const taskTreeKey: InjectionKey<TaskTree> = Symbol('task-tree')

export function provideTaskTree(activityType: () => string | null | undefined): TaskTree {
  const tree = createTaskTree(activityType)
  provide(taskTreeKey, tree)
  return tree
}
export const useTaskTree = () => inject(taskTreeKey)!
