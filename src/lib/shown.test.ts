/*
 * Checks that `useIsShown` starts out false inside a deactivated KeepAlive view and turns true
 * once that view is activated again.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, KeepAlive, nextTick, ref, type Ref } from 'vue'
import { useIsShown } from './shown'

test('a component that loads after the runner has left its view counts as hidden until they return', async () => {
  let isShown!: Readonly<Ref<boolean>>
  const Late = defineComponent(() => ((isShown = useIsShown()), () => null))
  const [isHere, hasCome] = [ref(true), ref(false)]
  const View = defineComponent(() => () => h('div', hasCome.value ? h(Late) : 'loading'))
  const Other = defineComponent(() => () => h('i'))
  mount(() => h(KeepAlive, null, () => h(isHere.value ? View : Other)))
  isHere.value = false
  await nextTick()
  // `Late` is set up only now, after `View` was deactivated, so no deactivation hook of its own
  // has run and the state must come from its ancestors.
  hasCome.value = true
  await nextTick()
  expect(isShown.value).toBe(false)
  isHere.value = true
  await nextTick()
  await expect.poll(() => isShown.value).toBe(true)
})
