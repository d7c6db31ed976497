import { useConfirmDialog } from './confirm'

const askToDiscard = () =>
  useConfirmDialog().confirm({
    title: '放弃这次修改？',
    description: '修改尚未保存。',
    confirmText: '放弃',
    cancelText: '继续编辑',
    variant: 'destructive',
  })

/**
 * Asks before a form with changes closes, and answers whether it may: for a dialog's `beforeClose`. An answer that
 * comes after the form was closed and opened anew closes nothing.
 */
export function createCloseGuard(isDirty: () => boolean, openSession: () => unknown, ask = askToDiscard) {
  let isAsking = false
  return async (): Promise<boolean> => {
    if (isAsking) return false
    if (!isDirty()) return true
    const session = openSession()
    isAsking = true
    try {
      return (await ask()) && session === openSession()
    } finally {
      isAsking = false
    }
  }
}
