import { thoughtApi } from '@/lib/api/thoughts'
import { dataOf } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { toast } from '@/lib/toast'
import { THOUGHT_ERROR_TEXTS } from '../error-texts'
import { goToThoughtSource } from '../open'

/** For a signed-in runner who followed the public link of a thought: opens the book or topic that it is about */
export async function openBookOfThought(thoughtId: number) {
  try {
    const data = await dataOf(thoughtApi.detail(thoughtId))
    if (data) goToThoughtSource(data, 'card')
  } catch (failure) {
    toast.error(resolveErrorText(failure, '打开失败，请重试', THOUGHT_ERROR_TEXTS))
  }
}
