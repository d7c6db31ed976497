import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, ref } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { registerBackHandler } from '@/lib/layers'
import type { ViewKey } from './routes'
import { useRoutes } from './useRoutes'

function openApp(address: string) {
  history.replaceState(null, '', address)
  const view = ref<ViewKey>('home')
  const app = mount(
    defineComponent(() => {
      useRoutes(view, (wanted) => wanted !== 'groups')
      return () => h('p')
    }),
  )
  return { view, app }
}
const show = async (view: { value: ViewKey }, key: ViewKey) => {
  view.value = key
  await flushPromises()
}
const step = async (go: () => void) => {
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
  await show(view, 'plan')
  await show(view, 'ai')
  expect(location.href).toContain('/?from=mail#/ai')
  await step(() => history.back())
  expect(view.value).toBe('plan')
  await step(() => history.back())
  expect(view.value).toBe('home')
  await step(() => history.forward())
  expect([view.value, location.hash]).toEqual(['plan', '#/records'])
  app.unmount()
  expect(location.href).toBe('http://localhost:3000/?from=mail')
})

test.each([
  ['#/records', 'plan'],
  ['#/groups', 'home'],
  ['#/nowhere', 'home'],
] as const)('the address %s opens %s', async (hash, opened) => {
  const { view } = openApp(`/${hash}`)
  await flushPromises()
  expect(view.value).toBe(opened)
})

test('what lies over a view takes Back, and the address stays', async () => {
  const { view } = openApp('/')
  await flushPromises()
  await show(view, 'ai')
  const closeSheet = vi.fn()
  const unregister = registerBackHandler(closeSheet)
  await step(() => history.back())
  unregister()
  expect(closeSheet).toHaveBeenCalledTimes(1)
  expect([view.value, location.hash]).toEqual(['ai', '#/ai'])
  await step(() => history.back())
  expect(view.value).toBe('home')
})

test('on the first entry Back closes what is open instead of leaving the app', async () => {
  const { view } = openApp('/')
  await flushPromises()
  const entries = history.length
  const closeDrawer = vi.fn(registerBackHandler(() => closeDrawer()))
  expect(history.length).toBe(entries + 1)
  await step(() => history.back())
  expect(closeDrawer).toHaveBeenCalledTimes(1)
  expect([view.value, location.hash, history.state]).toEqual(['home', '', null])
})

test('the entry of a layer that closed by itself is passed over', async () => {
  const { view } = openApp('/')
  await flushPromises()
  registerBackHandler(() => {})()
  await show(view, 'ai')
  await step(() => history.back())
  expect(view.value).toBe('home')
  const back = vi.spyOn(history, 'back')
  await step(() => history.go(-1))
  expect(back).toHaveBeenCalledTimes(1)
})
