/*
 * Checks when cached reads ask the service and what components show meanwhile. Small components
 * are mounted around `useRead` or `usePages` with a `load` that counts its calls or answers on
 * command; the tests then change the session, the visibility, the clock or the network. They share
 * the one `queryClient` of `read.ts`, whose cache is emptied when the account changes. So a test
 * signs in before it expects a read, and signing out afterwards keeps its answers from the next
 * test.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, KeepAlive, nextTick, ref, type Component, type Ref, type VNode } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { invalidate, invalidateAfterNews, updateCachedEntries, usePages, useRead } from './read'
import { RefusedError } from './envelope'
import { RequestError } from './request-error'
import { useWrite } from './write'
import { markSignedIn, markSignedOut } from '../session'
import { provideIsShown } from '../shown'

afterEach(markSignedOut)

const answer = <T>(data: T) => ({ code: 200, msg: 'success', data })
/**
 * Shows an error in preference to data, and "loading" while there is neither, so the text alone
 * tells the state of the read.
 */
const view = (load: () => Promise<{ code: number; msg: string; data: string }>, key: unknown[] = ['team']) =>
  defineComponent(() => {
    const { data, error } = useRead(key, load)
    return () => h('p', error.value ? `failed: ${error.value.message}` : String(data.value ?? 'loading'))
  })

test('a view reads nothing until somebody is signed in, and reads again when its key is invalidated', async () => {
  // A call is recorded before its body runs, so the first answer is "team 1", and the number in
  // the text tells which request it came from.
  const load = vi.fn(async () => answer(`team ${load.mock.calls.length}`))
  const page = mount(view(load))
  await flushPromises()
  expect(load).not.toHaveBeenCalled()
  markSignedIn(1)
  await expect.poll(() => page.text()).toBe('team 1')
  // The promise resolves once the active reads have finished, so the new text can be checked
  // without polling.
  await invalidate('team')
  expect(page.text()).toBe('team 2')
  // No cached key begins with "plans", so the count stays at 2.
  await invalidate('plans')
  expect(load).toHaveBeenCalledTimes(2)
})

test('a request that is running is sent again if something has changed, but not if something only may have changed', async () => {
  markSignedIn(1)
  const load = vi.fn(async () => answer(`team ${load.mock.calls.length}`))
  const page = mount(view(load))
  await expect.poll(() => page.text()).toBe('team 1')
  // Request 2 is left running. Both calls with `perhaps` wait for it instead of cancelling it, so
  // the text is "team 2".
  void invalidate('team')
  await Promise.all([invalidateAfterNews('perhaps', 'team'), invalidateAfterNews('perhaps', 'team')])
  expect(page.text()).toBe('team 2')
  // Request 3 is left running, but `any` cancels it and sends request 4, so "team 3" is never
  // expected.
  void invalidate('team')
  await invalidateAfterNews('any', 'team')
  expect(page.text()).toBe('team 4')
})

test('an answer that arrives after its runner has signed out is never shown to the next runner', async () => {
  // One function for each call of `load`, in order; calling it delivers that answer, so the test
  // decides when answers arrive.
  const answers: ((data: string) => void)[] = []
  const load = () =>
    new Promise<ReturnType<typeof answer<string>>>((resolve) => answers.push((data) => resolve(answer(data))))
  markSignedIn(1)
  const page = mount(view(load))
  await expect.poll(() => answers).toHaveLength(1)
  // The cache is emptied and the runner's id is part of the key, so the view asks again under a
  // new key and the first request has nowhere to put its answer.
  markSignedOut()
  markSignedIn(2)
  await expect.poll(() => answers).toHaveLength(2)
  answers[0]!('the first runner’s team')
  await flushPromises()
  expect(page.text()).toBe('loading')
  answers[1]!('mine')
  await expect.poll(() => page.text()).toBe('mine')
})

// The last value tells whether the view should read again and so show the new owner.
test.each([
  ['its answer was lost', new RequestError('network'), true],
  ['the service failed', new RequestError('refused', 'http-500', { status: 500 }), true],
  ['it was refused', new RefusedError('not-the-owner'), false],
])('a failed change is read again unless the service refused it: %s', async (_, failure, isShown) => {
  markSignedIn(1)
  let owner = 'Li'
  const page = mount(view(async () => answer(owner)))
  await expect.poll(() => page.text()).toBe('Li')
  const { write } = useWrite(
    async () => {
      // The change takes effect before the failure, as when a service has done the work but its
      // answer is lost. In the refused case this reveals any needless read: the view would show
      // "Wang".
      owner = 'Wang'
      throw failure
    },
    { failed: '转让群主失败' },
  )
  await write()
  await flushPromises()
  expect(page.text()).toBe(isShown ? 'Wang' : 'Li')
})

test('a refusal is a failure, and reading again recovers from it', async () => {
  markSignedIn(1)
  let refuses = true
  const page = mount(
    view(async () => (refuses ? { code: 403, msg: 'not-a-member', data: '' } : answer('team'))),
  )
  // `dataOf` turns an envelope with another code than 200 into an error with its `msg`. Reads
  // don't retry by themselves, so the failure shows without delay.
  await expect.poll(() => page.text()).toBe('failed: not-a-member')
  refuses = false
  await invalidate('team')
  expect(page.text()).toBe('team')
})

const Kept = defineComponent(
  (props: { isShown: boolean }, { slots }) => {
    // Passed as a function, so that the page inside follows later changes of the prop while it
    // stays mounted.
    provideIsShown(() => props.isShown)
    return () => slots.default?.()
  },
  { props: ['isShown'] },
)
/**
 * Takes the page's place within `KeepAlive`, which then deactivates the page instead of destroying
 * it.
 */
const Other = defineComponent(() => () => h('i'))
test.each<[string, (page: Component, isShown: boolean) => VNode]>([
  ['view', (page, isShown) => h(KeepAlive, null, () => h(isShown ? page : Other))],
  ['tab', (page, isShown) => h(Kept, { isShown }, () => h(page))],
])('a hidden %s doesn’t read, and catches up when it returns', async (_, draw) => {
  markSignedIn(1)
  const load = vi.fn(async () => answer('team'))
  // Created once, outside the drawing function: a new component for each drawing would be mounted
  // afresh instead of returning.
  const Team = view(load)
  const shown = ref(true)
  mount(() => draw(Team, shown.value))
  await expect.poll(() => load).toHaveBeenCalledTimes(1)
  shown.value = false
  // Lets the page become hidden first; otherwise the invalidation would find it still active and
  // read at once.
  await nextTick()
  // With the read disabled, this just marks the answer as stale, which is why the page reads when
  // it returns.
  await invalidate('team')
  expect(load).toHaveBeenCalledTimes(1)
  shown.value = true
  await expect.poll(() => load).toHaveBeenCalledTimes(2)
})

test.each<[string, unknown[], boolean]>([
  ['what other people can change is', ['team', 501, 'members'], true],
  ['an answer that `cache-times.ts` doesn’t list is', ['something new'], true],
  ['what only the runner can change isn’t', ['settings'], false],
  ['the runner’s own run isn’t', ['training', 'activity', 7], false],
  ['somebody else’s run is', ['training', 'activity', 7, { teamId: 501, messageId: null }], true],
])(
  '%s read again when another view shows it, and when the page or the network is back',
  async (_, key, isAsked) => {
    // Freshness is judged by `Date`, so replacing that is enough to age an answer, while polling
    // still runs on real timers.
    vi.useFakeTimers({ toFake: ['Date'] })
    markSignedIn(1)
    const load = vi.fn(async () => answer(`answer ${load.mock.calls.length}`))
    // The request goes on after its view is gone and fills the cache for the next one.
    mount(view(load, key)).unmount()
    await expect.poll(() => load).toHaveBeenCalledTimes(1)

    vi.setSystemTime(Date.now() + 10_000)
    const page = mount(view(load, key))
    // Meanwhile, the old answer is shown.
    expect(page.text()).toBe('answer 1')
    await flushPromises()
    expect(page.text()).toBe(isAsked ? 'answer 2' : 'answer 1')

    vi.setSystemTime(Date.now() + 10_000)
    // The query client listens for this event on the window to learn that the page is back.
    window.dispatchEvent(new Event('visibilitychange'))
    await flushPromises()
    expect(load).toHaveBeenCalledTimes(isAsked ? 3 : 1)

    // Without a network, every cached answer counts as fresh.
    vi.setSystemTime(Date.now() + 10_000)
    const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    mount(view(load, key))
    await flushPromises()
    expect(load).toHaveBeenCalledTimes(isAsked ? 3 : 1)
    onLine.mockRestore()
    // The library reacts to a change of the network's state, so it must hear "offline" before
    // "online" means anything.
    window.dispatchEvent(new Event('offline'))
    window.dispatchEvent(new Event('online'))
    await flushPromises()
    // Two views with this key are mounted by now, yet they share one request: the count rises from
    // 3 to 4.
    expect(load).toHaveBeenCalledTimes(isAsked ? 4 : 1)
    vi.useRealTimers()
  },
)

test('an answer without a record is a failure, unless mayBeNone allows it', async () => {
  markSignedIn(1)
  const load = async () => ({ code: 200, data: null })
  const read = {} as Record<'expected' | 'optional', { isError: Ref<boolean>; isSuccess: Ref<boolean> }>
  mount(
    defineComponent(() => {
      // `recordOf` throws when `data` is null, while `mayBeNone` passes null on as a success. The
      // cast is needed because the types don't accept null here.
      read.expected = useRead<string>(['friends'], load as never)
      read.optional = useRead(['race'], load, { mayBeNone: true })
      return () => null
    }),
  )
  await expect.poll(() => [read.expected.isError.value, read.optional.isSuccess.value]).toEqual([true, true])
})

test('a long list comes in pages, and a refresh adds new entries at the top', async () => {
  markSignedIn(1)
  // The ids run from 70 down to 1, so the newest entry comes first.
  const stored = Array.from({ length: 70 }, (_, place) => ({ id: 70 - place }))
  const load = vi.fn(async (after: number | null, limit: number, _page: number) => {
    // For the first page `after` is null, which no id matches: -1 + 1 gives 0, the top of the
    // list.
    const from = stored.findIndex(({ id }) => id === after) + 1
    return answer(stored.slice(from, from + limit))
  })
  let list!: ReturnType<typeof usePages<{ id: number }>>
  mount(
    defineComponent(() => {
      list = usePages(['people'], load)
      return () => null
    }),
  )
  const ids = () => list.entries.value?.map(({ id }) => id)
  await expect.poll(() => ids()?.length).toBe(30)

  // One entry is added at the top, and another one moves up.
  stored.unshift({ id: 71 }, ...stored.splice(29, 1))
  while (list.hasMore.value) {
    list.loadMore()
    await expect.poll(() => list.isLoadingMore.value).toBe(false)
  }
  // 71 is missing because it stands above where the second page began. The fourth page has 9
  // entries, fewer than 30, and ends the list.
  expect(ids()).toEqual(Array.from({ length: 70 }, (_, place) => 70 - place))
  expect(load.mock.calls.map(([, , page]) => page)).toEqual([1, 2, 3, 4])

  // A refresh starts from the top again, so 71 and the moved 41 now lead, and the list has 71
  // different entries.
  await invalidate('people')
  expect(ids()?.slice(0, 3)).toEqual([71, 41, 70])
  expect(new Set(ids()).size).toBe(71)

  // Changes the cached pages without a request: with 70 gone, 69 moves into third place.
  updateCachedEntries<{ id: number }>(['people'], (page) => page.filter(({ id }) => id !== 70))
  await expect.poll(() => ids()?.slice(0, 3)).toEqual([71, 41, 69])
})

test('if the service always sends the whole list, a second page is requested, but no third one', async () => {
  markSignedIn(1)
  const everybody = Array.from({ length: 40 }, (_, id) => ({ id }))
  let list!: ReturnType<typeof usePages<{ id: number }>>
  mount(
    defineComponent(() => {
      list = usePages(['all'], async () => answer(everybody))
      return () => null
    }),
  )
  // 40 entries are more than a page of 30, so the first answer doesn't look like the last one.
  await expect.poll(() => list.hasMore.value).toBe(true)
  list.loadMore()
  // The second answer ends with id 39 again, the very id it was asked to start after, which marks
  // it as the last page. Its entries are all duplicates, so the list still holds 40.
  await expect.poll(() => list.hasMore.value).toBe(false)
  expect(list.entries.value).toEqual(everybody)
})
