import { isCancel } from 'axios'
import { computed, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { unwrapEnvelope } from './envelope'
import { resolveErrorText, type ErrorTexts } from './errors'
import { changed } from './read'
import type { ApiEnvelope } from './records'
import { notifyFailure } from './transport'

interface WriteOptions<Input extends unknown[], Answer> {
  /** What the runner reads when nothing tells more: 保存失败 */
  failed: string
  /** Codes that read differently here */
  texts?: MaybeRefOrGetter<ErrorTexts>
  /** The keys of what the service answers differently now; it is read again. */
  touches?: (answer: Answer, ...input: Input) => readonly (readonly unknown[])[]
  /** The form shows `problem` itself, so no notice does. */
  quiet?: boolean
  /** Rows of a list: one doesn't wait for the other. */
  parallel?: boolean
  /** For a failure that calls for more than a text */
  onFailed?: (failure: unknown, ...input: Input) => unknown
}

/**
 * One change at the service. A second press waits for nothing and sends nothing, a refusal is a failure, and whatever
 * was typed stays where it is.
 */
export function useWrite<Input extends unknown[], Answer>(
  send: (...input: Input) => Promise<ApiEnvelope<Answer>>,
  { failed, texts, touches, quiet, parallel, onFailed }: WriteOptions<Input, Answer>,
) {
  const running = ref(0)
  const isSending = computed(() => running.value > 0)
  /** Why the last one failed; empty while nothing is wrong. */
  const problem = ref('')

  /** Answers what the service answered, or null. */
  async function write(...input: Input): Promise<ApiEnvelope<Answer> | null> {
    if (isSending.value && !parallel) return null
    running.value += 1
    problem.value = ''
    try {
      const answer = unwrapEnvelope(await send(...input))
      for (const key of touches?.(answer.data, ...input) ?? []) void changed(...key)
      return answer
    } catch (failure) {
      // The runner has signed out meanwhile.
      if (isCancel(failure)) return null
      problem.value = resolveErrorText(failure, failed, toValue(texts))
      if (!quiet) notifyFailure(failure, problem.value)
      onFailed?.(failure, ...input)
      return null
    } finally {
      running.value -= 1
    }
  }

  return { write, isSending, problem }
}
