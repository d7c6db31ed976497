/*
 * Mounts the place and address composables together in a nearly empty component and drives them
 * through happy-dom's history, to check that view, page and hash follow one another. Tests change
 * the place directly or move through the history, then let the watchers and any `popstate` finish
 * before they compare. The history and `innerPages` outlive a single test, so both are reset
 * before each one.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, watch } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { hasOpenLayer, registerBackHandler } from '@/lib/host/layers'
import { guardPage, pageChange } from '@/lib/leaving'
import { innerPages, openPage, type ViewKey } from '@/lib/navigation'
import { useOpenScreen } from './useOpenScreen'
import { useAddressSync } from './useAddressSync'

/**
 * The null state makes the entry look like a typed address. `setup` runs inside the component,
 * after the composables, so that a test can register a guard there.
 */
function openApp(address: string, setup = () => {}) {
  history.replaceState(null, '', address)
  let shell!: ReturnType<typeof useOpenScreen> & ReturnType<typeof useAddressSync>
  const app = mount(
    defineComponent(() => {
      const here = useOpenScreen()
      shell = { ...here, ...useAddressSync(here) }
      setup()
      return () => h('p')
    }),
  )
  return { ...shell, app }
}
const run = (id: number) => ({ page: 'activity', id }) as const
/**
 * `go` isn't awaited: with unsaved work its promise stays open until the test answers, so the test
 * would hang.
 */
const show = async ({ go }: { go: ReturnType<typeof useOpenScreen>['go'] }, view: ViewKey) => {
  void go({ view })
  await flushPromises()
}
const step = async (go: () => void) => {
  const arrived = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))
  go()
  await arrived
  await flushPromises()
}

beforeEach(() => {
  innerPages.training = null
  window.happyDOM?.setURL('http://localhost:3000/')
})

test('the home view has no hash; every other view adds its own to the history, and Back and Forward lead through them', async () => {
  const shell = openApp('/?from=mail')
  const { place, app } = shell
  await flushPromises()
  expect(location.hash).toBe('')
  await show(shell, 'training')
  expect(location.href).toContain('/?from=mail#/records')
  await step(() => history.back())
  expect(place.view).toBe('home')
  await step(() => history.forward())
  expect([place.view, location.hash]).toEqual(['training', '#/records'])
  app.unmount()
  expect(location.href).toBe('http://localhost:3000/?from=mail')
})

test.each([
  ['#/home', 'home', null],
  ['#/records', 'training', null],
  ['#/home/activity/42', 'home', run(42)],
  ['#/nowhere', 'home', null],
] as const)('the address %s opens the view %s, and the page over it is %o', async (hash, view, over) => {
  const { place } = openApp(`/${hash}`)
  await flushPromises()
  expect(place).toEqual({ view, over })
})

test('each page within a view has its own address, and switching between these pages adds no step for Back', async () => {
  const shell = openApp('/#/plan/activity/42')
  const { place, requests, returnTo } = shell
  await flushPromises()
  expect([place.over, requests.training, location.hash]).toEqual([
    run(42),
    { focus: 'plan' },
    '#/plan/activity/42',
  ])
  // The page was opened by its address, so its entry has no trail and `returnTo` falls back to
  // `go`, which pushes an entry. The history's length is therefore read only afterwards.
  returnTo({ view: 'training', over: null })
  await flushPromises()
  const entries = history.length
  innerPages.training = 'statistics'
  await flushPromises()
  expect([location.hash, history.length]).toEqual(['#/statistics', entries])
  await show(shell, 'home')
  // The request from the first address would otherwise still be there, and the last check couldn't
  // tell whether Back had made a new one.
  delete requests.training
  await step(() => history.back())
  // The view shows that page already, so it gets no request.
  expect([place.view, location.hash, requests.training]).toEqual(['training', '#/statistics', undefined])
})

test('an activity that is opened over a view has its own address, and closing it goes one step back', async () => {
  const { place, go, returnTo } = openApp('/')
  await flushPromises()
  void go({ over: run(42) })
  await flushPromises()
  expect(location.hash).toBe('#/home/activity/42')
  // The entry's trail is `['']`, with the home view's hash at index 0, so this goes 0 - 1 = -1
  // steps.
  await step(() => returnTo({ view: 'home', over: null }))
  expect([place.view, place.over, location.hash]).toEqual(['home', null, ''])
})

test('closing a run that was opened from another run closes both, and Back returns to neither', async () => {
  const shell = openApp('/')
  const { place, go, returnTo } = shell
  await flushPromises()
  await show(shell, 'training')
  for (const id of [42, 43]) {
    void go({ over: run(id) })
    await flushPromises()
  }
  await step(() => history.back())
  expect(place.over).toEqual(run(42))
  await step(() => history.forward())
  // Opening the second run over the first made the trail `['#/records', '#/records/activity/42']`.
  // The view's hash is at index 0, so this goes 0 - 2 = -2 steps and passes both runs.
  await step(() => returnTo({ view: 'training', over: null }))
  expect([place.over, location.hash]).toEqual([null, '#/records'])
  await step(() => history.back())
  expect([place.view, place.over]).toEqual(['home', null])
})

test('when a page is first drawn, it already has the request with which it was opened', async () => {
  const { place, opened } = openApp('/')
  await flushPromises()
  const drawn = vi.fn<() => void>()
  // A post-flush watcher runs about when a render would. One call shows that `over` and
  // `opened.page` changed in the same flush; an `await` between them would give two.
  watch(() => [place.over, opened.page], drawn, { flush: 'post' })
  openPage('activity', { id: 42 })
  await flushPromises()
  expect(opened.page).toEqual({ page: 'activity', request: { id: 42 } })
  expect(drawn).toHaveBeenCalledOnce()
})

test('closing an activity that was opened by its address shows the view below it', async () => {
  const { place, returnTo } = openApp('/#/records/activity/42')
  await flushPromises()
  returnTo({ view: 'training', over: null })
  await flushPromises()
  expect([place.over, location.hash]).toEqual([null, '#/records'])
})

test('a layer over a view handles Back, and the address stays', async () => {
  const shell = openApp('/')
  const { place } = shell
  await flushPromises()
  await show(shell, 'training')
  const closeSheet = vi.fn()
  const unregister = registerBackHandler(closeSheet)
  // The history has already moved when the sheet handles Back, so `#/records` is pushed again as a
  // new entry. That is why the next Back still leads home.
  await step(() => history.back())
  unregister()
  expect(closeSheet).toHaveBeenCalledTimes(1)
  expect([place.view, location.hash]).toEqual(['training', '#/records'])
  await step(() => history.back())
  expect(place.view).toBe('home')
})

test('Forward returns to the next page, even if a layer is open', async () => {
  const shell = openApp('/')
  const { place, go } = shell
  await flushPromises()
  await show(shell, 'training')
  void go({ over: run(42) })
  await flushPromises()
  await step(() => history.back())
  const closeSheet = vi.fn()
  const unregister = registerBackHandler(closeSheet)
  // The step number rises from 1 to 2, which marks this as Forward, so the handler isn't asked.
  await step(() => history.forward())
  unregister()
  expect([place.over, location.hash]).toEqual([run(42), '#/records/activity/42'])
  expect(closeSheet).not.toHaveBeenCalled()
})

test('on the first history entry, Back closes an open layer instead of leaving the app', async () => {
  const shell = openApp('/')
  const { place } = shell
  await flushPromises()
  const entries = history.length
  // The mock wraps the function that unregisters the handler, and the handler calls the mock, so
  // Back really closes the drawer. The extra entry exists at once because `hasOpenLayer` is
  // watched synchronously.
  const closeDrawer = vi.fn(registerBackHandler(() => closeDrawer()))
  expect(history.length).toBe(entries + 1)
  await step(() => history.back())
  expect(closeDrawer).toHaveBeenCalledTimes(1)
  expect([place.view, location.hash, history.state]).toEqual(['home', '', {}])
})

test('an address that is typed while a layer is open opens its view, and Back returns to the previous view', async () => {
  const { place } = openApp('/')
  await flushPromises()
  const takeBack = vi.fn()
  const unregister = registerBackHandler(takeBack)
  // Plays a layer that closes itself when the page changes, so that no handler is left to take the
  // later Back.
  const stop = watch(pageChange, unregister, { flush: 'sync' })
  await step(() => {
    // The null state marks a new entry. It gets step 2, above the layer entry's 1, so it is
    // followed like Forward instead of being handed to the layer.
    history.pushState(null, '', '#/records')
    dispatchEvent(new PopStateEvent('popstate'))
  })
  stop()
  expect([place.view, location.hash, hasOpenLayer.value]).toEqual(['training', '#/records', false])
  await step(() => history.back())
  expect(place.view).toBe('home')
  expect(takeBack).not.toHaveBeenCalled()
})

test('Back skips the history entry of a layer that has closed by itself', async () => {
  const shell = openApp('/')
  const { place } = shell
  await flushPromises()
  registerBackHandler(() => {})()
  await show(shell, 'training')
  await step(() => history.back())
  expect(place.view).toBe('home')
  const back = vi.spyOn(history, 'back')
  // The spy doesn't count `go(-1)`, so the one counted `back()` is the app's own, made because the
  // entry just left belonged to the closed layer.
  await step(() => history.go(-1))
  expect(back).toHaveBeenCalledTimes(1)
})

test('with unsaved work, changing the view, Back and opening a page ask first, and after a no everything stays', async () => {
  let answer = (_may: boolean) => {}
  const asked = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)))
  const shell = openApp('/', () => guardPage(asked))
  const { place } = shell
  await flushPromises()
  const reply = async (may: boolean) => {
    answer(may)
    await flushPromises()
  }
  await show(shell, 'training')
  await reply(false)
  expect(place.view).toBe('home')
  await show(shell, 'training')
  await reply(true)
  expect(location.hash).toBe('#/records')

  await step(() => history.back())
  await reply(false)
  expect([place.view, location.hash]).toEqual(['training', '#/records'])
  await step(() => history.back())
  // After a yes the app calls `history.back()` itself, so the test has to wait for a second
  // `popstate`; `reply` would only flush promises.
  const arrived = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))
  answer(true)
  await arrived
  await flushPromises()
  expect([place.view, location.hash]).toEqual(['home', ''])

  openPage('activity', { id: 42 })
  await flushPromises()
  await reply(false)
  expect(place.over).toBeNull()
  // Two questions came from changing the view, two from Back and one from the page: the app's own
  // Back after a yes doesn't ask again.
  expect(asked).toHaveBeenCalledTimes(5)
})
