/*
 * Mounts useRoutes in a bare component and checks both directions: refs changed by a test must
 * show up in the address, and steps through the history must come back as refs. Mounting applies
 * the address asynchronously, and changes made meanwhile are not pushed, so the tests flush
 * promises before they touch a ref. Layers are simulated by registering back handlers directly.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, ref } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { registerBackHandler } from '@/lib/host/layers'
import type { ViewKey } from '@/lib/navigation'
import { useRoutes } from './useRoutes'

/**
 * The address must be set before mounting, because useRoutes reads it during setup. The null state
 * also clears any mark on the current entry, so it counts as one the app didn't push.
 */
function openApp(address: string) {
  history.replaceState(null, '', address)
  const view = ref<ViewKey>('home')
  const activityId = ref<number | null>(null)
  let routes!: ReturnType<typeof useRoutes>
  const app = mount(
    defineComponent(() => {
      routes = useRoutes({ view, activityId })
      return () => h('p')
    }),
  )
  return { view, activityId, app, closeActivity: () => routes.closeActivity() }
}
const show = async (view: { value: ViewKey }, key: ViewKey) => {
  view.value = key
  await flushPromises()
}
const step = async (go: () => void) => {
  // Listening starts before the step is taken, so the event can't be missed. The listener was
  // added after the one in useRoutes and therefore runs after it; the flush then lets the new
  // address be applied.
  const arrived = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))
  go()
  await arrived
  await flushPromises()
}

beforeEach(() => {
  window.happyDOM?.setURL('http://localhost:3000/')
})

test('a plain start stays plain; views push their address, and Back and Forward lead through them', async () => {
  const { view, app } = openApp('/?from=mail')
  await flushPromises()
  expect(location.hash).toBe('')
  await show(view, 'training')
  expect(location.href).toContain('/?from=mail#/records')
  await step(() => history.back())
  expect(view.value).toBe('home')
  await step(() => history.forward())
  expect([view.value, location.hash]).toEqual(['training', '#/records'])
  app.unmount()
  expect(location.href).toBe('http://localhost:3000/?from=mail')
})

test.each([
  ['#/home', 'home', null],
  ['#/records', 'training', null],
  ['#/home/activity/42', 'home', 42],
  ['#/nowhere', 'home', null],
] as const)('the address %s opens %s', async (hash, opened, activity) => {
  const { view, activityId } = openApp(`/${hash}`)
  await flushPromises()
  expect([view.value, activityId.value]).toEqual([opened, activity])
})

// The pushed entry remembers the empty hash it came from. As the view is the start view,
// closeActivity calls history.back(), which is why step can wait for a popstate here.
test('an activity has an address over its view, and closing it is one step back', async () => {
  const { view, activityId, closeActivity } = openApp('/')
  await flushPromises()
  activityId.value = 42
  await flushPromises()
  expect(location.hash).toBe('#/home/activity/42')
  await step(closeActivity)
  expect([view.value, activityId.value, location.hash]).toEqual(['home', null, ''])
})

// This entry wasn't pushed by the app and has no mark, so closing only clears activityId and the
// watcher pushes the shorter hash. No popstate follows, so step would wait forever.
test('an activity that was opened by its address closes to the view below', async () => {
  const { activityId, closeActivity } = openApp('/#/records/activity/42')
  await flushPromises()
  closeActivity()
  await flushPromises()
  expect([activityId.value, location.hash]).toEqual([null, '#/records'])
})

test('what lies over a view takes Back, and the address stays', async () => {
  const { view } = openApp('/')
  await flushPromises()
  await show(view, 'training')
  const closeSheet = vi.fn()
  const unregister = registerBackHandler(closeSheet)
  // The browser has already moved to the entry before when the handler runs, so useRoutes pushes
  // #/records again. That leaves the next Back leading home.
  await step(() => history.back())
  unregister()
  expect(closeSheet).toHaveBeenCalledTimes(1)
  expect([view.value, location.hash]).toEqual(['training', '#/records'])
  await step(() => history.back())
  expect(view.value).toBe('home')
})

test('on the first entry Back closes what is open instead of leaving the app', async () => {
  const { view } = openApp('/')
  await flushPromises()
  const entries = history.length
  // The handler calls closeDrawer, which wraps the unregister function, so closing the drawer also
  // takes its handler away. The extra entry is pushed synchronously, hence the check without
  // waiting.
  const closeDrawer = vi.fn(registerBackHandler(() => closeDrawer()))
  expect(history.length).toBe(entries + 1)
  await step(() => history.back())
  expect(closeDrawer).toHaveBeenCalledTimes(1)
  expect([view.value, location.hash, history.state]).toEqual(['home', '', null])
})

test('the entry of a layer that closed by itself is passed over', async () => {
  const { view } = openApp('/')
  await flushPromises()
  // Registered and removed at once, yet the entry pushed for the layer remains in the history.
  registerBackHandler(() => {})()
  await show(view, 'training')
  await step(() => history.back())
  expect(view.value).toBe('home')
  const back = vi.spyOn(history, 'back')
  // Uses go(-1) so that the spy counts only the call useRoutes makes itself to skip the leftover
  // entry.
  await step(() => history.go(-1))
  expect(back).toHaveBeenCalledTimes(1)
})
