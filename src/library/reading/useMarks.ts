/*
 * Lays a list of local changes over the marks read from the service, so that a mark appears or
 * disappears before the service has answered. Writes pass through one queue, and a failed one
 * takes its own change back out of the list. Successful changes stay in the list and are laid over
 * whatever is read later. When the scope ends, the cached marks are dropped and the other reads of
 * marks are invalidated.
 */
import { computed, onScopeDispose, shallowRef, toValue, type MaybeRefOrGetter } from 'vue'
import { readingApi, type ReadingMark } from '@/lib/api/reading'
import { answerWith, unwrapEnvelope } from '@/lib/requests/envelope'
import { invalidate, removeCached, useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'

/** What the runner marked in books and in passages that the coach quoted */

const MARK_NAMES = { HIGHLIGHT: '高亮', BOLD: '加粗', EXPLAIN: 'AI 解释' }
export const markName = ({ kind }: Pick<ReadingMark, 'kind'>) => MARK_NAMES[kind] ?? MARK_NAMES.EXPLAIN

interface Change {
  target: string
  mark: ReadingMark
  isOn: boolean
}

const MAX_TARGETS = 300
const MARKS = ['reading', 'marks']

/**
 * Splits long lists over parallel requests: 650 targets become parts of 300, 300 and 50. If one
 * request rejects, the whole read does.
 */
async function readMarks(targets: readonly string[]) {
  const parts = Array.from({ length: Math.ceil(targets.length / MAX_TARGETS) }, (_, at) =>
    targets.slice(at * MAX_TARGETS, (at + 1) * MAX_TARGETS),
  )
  const answers = await Promise.all(parts.map((part) => readingApi.marksIn(part)))
  const marks = answers.flatMap((answer) => unwrapEnvelope(answer).data)
  return answerWith(marks)
}

/** The stored marks, with the changes made here. If a change fails, only that one is undone. */
export function useMarks(targets: MaybeRefOrGetter<readonly string[]>) {
  const { data: stored } = useRead(
    () => [...MARKS, toValue(targets)],
    () => readMarks(toValue(targets)),
    { when: () => toValue(targets).length > 0 },
  )
  // Another view may show the same text, and has to read its marks again.
  onScopeDispose(() => {
    removeCached(...MARKS, toValue(targets))
    void invalidate(...MARKS)
  })

  // The ref is shallow, so a change is only noticed when the whole array is replaced, never when
  // it is pushed to.
  const changes = shallowRef<readonly Change[]>([])
  const byTarget = computed(() => {
    const lists = new Map<string, ReadingMark[]>()
    const listOf = (target: string) => lists.get(target) ?? []
    for (const mark of stored.value ?? [])
      if (mark.target) lists.set(mark.target, [...listOf(mark.target), mark])
    // Replayed in order, so the latest change to a mark wins. Within a target, kind and quote
    // identify a mark; the equal one is taken out first, so a mark that is both stored and added
    // here appears once.
    for (const { target, mark, isOn } of changes.value) {
      const others = listOf(target).filter(({ kind, quote }) => kind !== mark.kind || quote !== mark.quote)
      lists.set(target, isOn ? [...others, mark] : others)
    }
    return lists
  })

  // Returns the undo, which finds its change by identity: an equal change made separately stays.
  const apply = (change: Change) => {
    changes.value = [...changes.value, change]
    return () => {
      changes.value = changes.value.filter((one) => one !== change)
    }
  }

  /** Changes are sent one after the other, so that marking and unmarking the same words arrive in the right order. */
  let last: Promise<unknown> = Promise.resolve()
  const inTurn = <T>(send: () => Promise<T>) => {
    // Passed as both handlers, so a failed request doesn't hold up the ones behind it.
    const sent = last.then(send, send)
    // The caller gets the failure through `sent`; the tail of the queue swallows its copy, which
    // would otherwise be an unhandled rejection.
    last = sent.catch(() => {})
    return sent
  }
  const sent = ({ target, mark: { kind, quote } }: Change) => ({ target, kind, quote })
  const failing = (failed: string) => ({
    failed,
    parallel: true,
    // `undo` is the second argument given to `write`. `apply` has already run by then, as it
    // produces that argument.
    onFailed: (_: unknown, _change: Change, undo: () => void) => undo(),
  })
  const add = (failed: string) =>
    useWrite(
      (change: Change, _undo: () => void) => inTurn(() => readingApi.addMark(sent(change))),
      failing(failed),
    )
  const adding = { HIGHLIGHT: add('高亮失败，请重试'), BOLD: add('加粗失败，请重试') }
  const removing = useWrite(
    (change: Change, _undo: () => void) => inTurn(() => readingApi.removeMark(sent(change))),
    failing('移除失败，请重试'),
  )

  const remove = (target: string, marks: readonly ReadingMark[]) =>
    marks.forEach((mark) => {
      // One change and one request per mark, so a refusal brings back a single mark.
      const change = { target, mark, isOn: false }
      void removing.write(change, apply(change))
    })

  return {
    of: (target: string): readonly ReadingMark[] => byTarget.value.get(target) ?? [],
    async add(target: string, kind: 'HIGHLIGHT' | 'BOLD', quote: string) {
      const change = { target, mark: { kind, quote }, isOn: true }
      if (!(await adding[kind].write(change, apply(change)))) return
      toast.success(`已${MARK_NAMES[kind]}`, {
        id: 'marked',
        action: { label: '撤销', onClick: () => remove(target, [change.mark]) },
      })
    },
    remove,
    /** Doesn't send the mark, because the service has already stored it */
    addStored: (target: string, mark: ReadingMark) => void apply({ target, mark, isOn: true }),
  }
}
export type MarksInBook = ReturnType<typeof useMarks>
