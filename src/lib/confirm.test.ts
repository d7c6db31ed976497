/*
 * Drives the one shared dialog without a view, by calling its handlers, and checks what the
 * promise of each question resolves to.
 */
import { expect, test } from 'vitest'
import { useConfirmDialog } from './confirm'
import { markSignedIn, markSignedOut } from './session'

test('a question is answered with no if another one follows or the runner signs out', async () => {
  const { confirm, confirmState, handleConfirm } = useConfirmDialog()
  const first = confirm('删除这条记录？')
  expect(confirmState).toMatchObject({ open: true, title: '确认', description: '删除这条记录？' })
  // The empty title falls back to the default, as a missing one does.
  const second = confirm({ title: '', description: '解绑手表？', variant: 'destructive' })
  expect(await first).toBe(false)
  expect(confirmState).toMatchObject({ title: '确认', confirmText: '确认', variant: 'destructive' })
  handleConfirm()
  expect([await second, confirmState.open]).toEqual([true, false])

  // Signing in first makes the sign-out below a change of account.
  markSignedIn(1)
  const third = confirm('退出团队？')
  markSignedOut()
  expect([await third, confirmState.open]).toEqual([false, false])
})
