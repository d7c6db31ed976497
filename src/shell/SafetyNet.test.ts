/*
 * Mounts parts of a page inside the safety net and makes them fail in two ways: while rendering,
 * and while their code loads. In both cases a variable outside the part decides whether it fails,
 * so a test can remove the cause and then press the net's button to try again.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineAsyncComponent, defineComponent, h, ref, type Component } from 'vue'
import SafetyNet from './SafetyNet.vue'

test('if one row can’t be rendered, the rest of the page stays, and the runner can try again', async () => {
  const isBroken = ref(false)
  const Row = defineComponent(() => () => {
    // Reading the ref during rendering makes the row depend on it, so setting it to true later
    // renders the row again and throws.
    if (isBroken.value) throw new TypeError('null has no name')
    return h('p', '陈一鸣')
  })
  const Page = defineComponent({
    props: { team: { type: String, required: true } },
    setup: (props) => () => h('section', [h('h2', props.team), h(Row)]),
  })
  const complain = vi.fn<() => void>()
  // `team` is given as an attribute of the net, and the page gets it as its required prop.
  const page = mount(SafetyNet, {
    attrs: { team: '江湾跑团' },
    props: { is: Page },
    global: { config: { errorHandler: complain } },
  })
  expect(page.text()).toBe('江湾跑团陈一鸣')
  isBroken.value = true
  await expect.poll(() => page.text()).toContain('有内容没能显示')
  expect(page.text()).toContain('江湾跑团')
  expect(complain).toHaveBeenCalled()

  isBroken.value = false
  await page.get('button').trigger('click')
  await expect.poll(() => page.text()).toBe('江湾跑团陈一鸣')
})

test('if a part’s code can’t be loaded, the runner can try again, unless the part says so itself', async () => {
  let isOnline = false
  // Connectivity is looked up at each call, so a retry succeeds only if it calls the loader again.
  const load = async () => {
    if (!isOnline) throw new TypeError('Importing a module script failed.')
    return defineComponent(() => () => h('p', '心率图'))
  }
  const open = (part: Component) =>
    mount(SafetyNet, { props: { is: part }, global: { config: { errorHandler: () => {} } } })
  const silent = open(defineAsyncComponent(load))
  // With its own `errorComponent`, this part reports the failure itself, and the net's message
  // must stay away.
  const vocal = open(defineAsyncComponent({ loader: load, errorComponent: () => h('p', '没有网络') }))
  await expect.poll(() => silent.text()).toContain('有内容没能显示')
  expect(vocal.text()).toBe('没有网络')
  isOnline = true
  await silent.get('button').trigger('click')
  await expect.poll(() => silent.text()).toBe('心率图')
})
