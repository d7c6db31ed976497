import { computed, getCurrentScope, ref, shallowRef, toValue, type MaybeRefOrGetter, type Ref } from 'vue'
import { toast } from '../toast'
import { NOTHING, RefusedError, unwrapEnvelope, type ApiEnvelope } from './envelope'
import { resolveErrorText, type ErrorTexts } from './errors'
import { changed } from './read'
import { isCanceled } from './request-error'
import { leaveToForm, notifyFailure } from './transport'
import { mayHaveArrived } from './unanswered'

/** `isDone` for a removal from a list that can be read */
export const isGoneFrom =
  (list: () => Promise<ApiEnvelope<readonly { id: number }[]>>) =>
  async ([id]: readonly [number, ...unknown[]]) =>
    !unwrapEnvelope(await list()).data.some((one) => one.id === id)

interface Entry {
  id: number | string
}
type Listed = () => readonly Entry[] | null | undefined

/** What was sent and never answered, as long as nobody knows whether it arrived */
export interface Unanswered {
  /** The last one first; several only where one that stood already was being changed. Of files name and size */
  tries: readonly (readonly unknown[])[]
  /** What was there before the first of them; null where nobody knew */
  known: readonly Entry['id'][] | null
}

/** Something that was sent before, as it stands now, and what becomes of it when something else is sent */
export type Standing<Input extends unknown[], Answer> = {
  /** What its own answer would have been. Without it the same is no success: nobody has read the new key. */
  answer?: ApiEnvelope<Answer>
} & (
  | { change: (input: Input) => Promise<ApiEnvelope<Answer>> }
  | {
      /** Null where no request can make that of it */
      change?: (input: Input) => Promise<ApiEnvelope<Answer>> | null
      /** It makes way for the new one. Null where both are wanted. */
      remove: (() => Promise<ApiEnvelope>) | null
    }
)

/** A file can't be kept, but it is known again by these. */
const withoutFiles = (sent: readonly unknown[]) =>
  sent.map((part) => (part instanceof File ? { name: part.name, size: part.size } : part))

const idsIn = (list: Listed = () => []) => list()?.map(({ id }) => id) ?? null

/** `[] |` has literal lists in its place taken for inputs. */
interface WriteOptions<Input extends [] | unknown[], Answer> {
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
  /** The answer must hold the record; one without it is a failure, with this code if it has a text of its own. */
  needsRecord?: true | string
  /** For a removal that was answered with nothing: what is stored tells whether it was done. Else it counts as failed. */
  isDone?: (input: NoInfer<Input>) => Promise<boolean>
  /**
   * For whatever changes a record: reads it as it stands now and answers what is to be sent over that, so that nothing
   * from elsewhere is lost. Null leaves everything as it is.
   */
  overLatest?: (...input: Input) => Promise<Input | null>
  /**
   * For whatever creates something: after a try that was never answered it finds what was sent then. If something else is
   * sent now, what was found becomes that, or makes way; the rest is done here.
   */
  findLost?: (
    sent: NoInfer<Input>,
    isNew: (one: Entry) => boolean,
  ) => Promise<Standing<NoInfer<Input>, NoInfer<Answer>> | false | null | undefined>
  /** Where a like one may have been there before the first try: `isNew` tells them apart. */
  known?: Listed
  /** The same for a list beside the form: what the runner has seen in it meanwhile stays, whatever is sent next. */
  shown?: Listed
  /** For a failure that calls for more than a text */
  onFailed?: (failure: unknown, ...input: Input) => unknown
}

/** What a form has to do with its own write */
interface OwningForm {
  lost: Ref<Unanswered | null>
  duringSave: <T>(save: Promise<T>) => Promise<T>
}

/** Where something is being typed */
export const placesOfForms = new WeakSet<object>()
function refuseStray(isForForm: boolean) {
  const place = getCurrentScope()
  if (isForForm || !place || !placesOfForms.has(place)) return
  throw new Error('What is typed in a form is created by its own write: form.useWrite(…)')
}

/**
 * One change at the service. A second press waits for nothing and sends nothing, a refusal is a failure, and whatever
 * was typed stays where it is. A form saves by its own: `form.useWrite`, which alone passes the third parameter.
 */
export function useWrite<Input extends [] | unknown[], Answer>(
  send: (...input: Input) => Promise<ApiEnvelope<Answer>>,
  {
    failed,
    texts,
    touches,
    quiet,
    parallel,
    needsRecord,
    isDone,
    overLatest,
    findLost,
    known,
    shown,
    onFailed,
  }: WriteOptions<Input, Answer>,
  form?: OwningForm,
) {
  if (import.meta.env.DEV && findLost) refuseStray(form !== undefined)
  const running = ref(0)
  const isSending = computed(() => running.value > 0)
  /** Why the last one failed; empty while nothing is wrong. */
  const problem = ref('')
  /** The notice that says so */
  let notice: string | null = null
  const lost = form?.lost ?? shallowRef<Unanswered | null>(null)

  /** What was sent before and stands becomes what is sent now, or makes way: null where that is still to be sent. */
  async function putRight(
    { tries, known: before }: Unanswered,
    input: Input,
  ): Promise<ApiEnvelope<Answer> | null> {
    if (!findLost) return null
    const wanted = withoutFiles(input)
    for (const sent of tries) {
      // After a change that nobody answered it may stand either way.
      const isSame = tries.length === 1 && JSON.stringify(sent) === JSON.stringify(wanted)
      const older = isSame ? before : before && [...before, ...(idsIn(shown) ?? [])]
      const found = await findLost(sent as Input, ({ id }) => older !== null && !older.includes(id))
      if (!found) continue
      if (isSame && found.answer) return found.answer
      const changing = found.change?.(input)
      if (changing) {
        lost.value = { tries: [wanted, ...tries], known: before }
        return unwrapEnvelope(await changing)
      }
      if ('remove' in found && found.remove) unwrapEnvelope(await found.remove())
      return null
    }
    return null
  }

  async function sendAnew(input: Input): Promise<ApiEnvelope<Answer>> {
    // Until the answer is here: the page may be gone before it.
    lost.value = { tries: [withoutFiles(input)], known: idsIn(known ?? shown) }
    try {
      const answer = await send(...input)
      return (answer as ApiEnvelope) === NOTHING ? answer : unwrapEnvelope(answer)
    } catch (failure) {
      if (!mayHaveArrived(failure)) lost.value = null
      throw failure
    }
  }

  async function sendOnce(...input: Input): Promise<ApiEnvelope<Answer>> {
    const answer = (lost.value && (await putRight(lost.value, input))) ?? (await sendAnew(input))
    // Nobody has said what became of it: the next try looks first.
    if (needsRecord && !answer.data) throw new RefusedError(needsRecord === true ? '' : needsRecord)
    if ((answer as ApiEnvelope) === NOTHING && !(await isDone?.(input))) throw new RefusedError('')
    lost.value = null
    return answer
  }

  /** Answers what the service answered, or null. */
  async function write(...input: Input): Promise<ApiEnvelope<Answer> | null> {
    if (isSending.value && !parallel) return null
    running.value += 1
    problem.value = ''
    try {
      const latest = overLatest ? await overLatest(...input) : input
      if (!latest) return null
      const sending = sendOnce(...latest)
      const answer = await (form?.duringSave(sending) ?? sending)
      // Beside 已保存 it would still say that the network is gone.
      if (notice) toast.dismiss(notice)
      notice = null
      for (const key of touches?.(answer.data, ...latest) ?? []) void changed(...key)
      return answer
    } catch (failure) {
      // The runner has signed out meanwhile.
      if (isCanceled(failure)) return null
      problem.value = resolveErrorText(failure, failed, toValue(texts))
      if (quiet) leaveToForm(failure)
      else notice = notifyFailure(failure, problem.value)
      onFailed?.(failure, ...input)
      return null
    } finally {
      running.value -= 1
    }
  }

  return { write, isSending, problem }
}
