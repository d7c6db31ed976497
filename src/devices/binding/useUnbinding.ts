/*
 * Asks the runner, sends the request, then reports success and has the binding read again, in that
 * order. The caller supplies the request and the texts, and learns the outcome from the boolean
 * that unbind resolves to.
 */
import type { ErrorTexts } from '@/lib/requests/errors'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { useConfirmDialog } from '@/lib/confirm'
import { toast } from '@/lib/toast'
import { invalidateBinding, isUnbound, type BoundService } from '../binding-reads'

/** Unbinds a service once the runner has confirmed. */
export function useUnbinding({
  service,
  send,
  load,
  question,
  done,
  failed = '解绑失败，请稍后重试',
  texts,
}: {
  service: BoundService
  send: () => Promise<ApiEnvelope>
  load: Parameters<typeof isUnbound>[0]
  question: { title: string; description: string }
  done: string
  failed?: string
  texts?: ErrorTexts
}) {
  const { confirm } = useConfirmDialog()
  const { write, isSending: isUnbinding } = useWrite(send, { failed, texts, isDone: () => isUnbound(load) })

  async function unbind() {
    const isSure = await confirm({ ...question, confirmText: '解绑', variant: 'destructive' })
    // The request isn't sent without the confirmation, and a falsy result from write skips the
    // message and the new read as well.
    if (!isSure || !(await write())) return false
    toast.success(done)
    await invalidateBinding(service)
    return true
  }
  return { unbind, isUnbinding }
}
