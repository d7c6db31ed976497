/*
 * Holds one question at a time, in state that all callers share. `confirm` fills the state and
 * returns a promise; a handler settles that promise through `close`. A change of account settles
 * it with no.
 */
import { reactive, readonly } from 'vue'
import { onAccountChange } from './session'

export interface ConfirmRequest {
  title?: string
  description?: string
  confirmText?: string
  cancelText?: string
  variant?: 'default' | 'destructive'
}

const plainQuestion = {
  title: '确认',
  description: '',
  confirmText: '确认',
  cancelText: '取消',
  variant: 'default' as 'default' | 'destructive',
}

const state = reactive({ open: false, ...plainQuestion })
let answer: ((confirmed: boolean) => void) | null = null

/** Asks the runner to confirm something. A newer question cancels the one before it. */
function confirm(request: string | ConfirmRequest): Promise<boolean> {
  const { title, description, confirmText, cancelText, variant } =
    typeof request === 'string' ? { description: request } : request
  // The earlier promise must be settled before `answer` is overwritten, or its caller would wait
  // forever.
  answer?.(false)
  // All texts are set again, so that nothing of the previous question remains; `||` replaces empty
  // texts, too.
  Object.assign(state, {
    open: true,
    title: title || plainQuestion.title,
    description: description || plainQuestion.description,
    confirmText: confirmText || plainQuestion.confirmText,
    cancelText: cancelText || plainQuestion.cancelText,
    variant: variant || plainQuestion.variant,
  })
  return new Promise((resolve) => {
    answer = resolve
  })
}

function close(confirmed: boolean) {
  // Cleared before it is called, so that a second press finds nothing to answer.
  const pending = answer
  answer = null
  state.open = false
  pending?.(confirmed)
}
const handleConfirm = () => close(true)
const handleCancel = () => close(false)
/** The next runner mustn't answer a question to the previous runner. */
onAccountChange(handleCancel)

export const useConfirmDialog = () => ({
  confirm,
  confirmState: readonly(state),
  handleConfirm,
  handleCancel,
})
