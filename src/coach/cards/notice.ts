import { withUndo } from '@/training/changing/entry-actions'

/** What is said last of a draft stands in place of what was said before, and of its way back. */
export const noticeOf = (draft: string, undo?: () => unknown) => ({
  id: draft,
  action: undefined,
  ...withUndo(undo),
})
