import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import ChatSearchBar from './ChatSearchBar.vue'

test('a search begins at the newest message, 上一条 leads to an earlier one, and the last word typed wins', async () => {
  const found: Record<string, number[]> = { 跑: [3, 5, 9], 跑步: [4, 7] }
  const shown: number[] = []
  let scroll = Promise.resolve()
  const bar = mount(ChatSearchBar, {
    props: {
      search: async (query) => found[query] ?? [],
      async jump(id) {
        shown.push(id)
        await scroll
        return true
      },
    },
  })
  await bar.get('input').setValue('跑')
  await expect.poll(() => shown).toEqual([9])
  await expect.poll(() => bar.text()).toContain('1/3')

  let arrive = () => {}
  // From here on a jump stays unfinished until `arrive` is called, so the next word is typed while
  // the jump to 5 is still under way.
  scroll = new Promise((resolve) => (arrive = resolve))
  await bar.get('[aria-label=上一条]').trigger('click')
  expect(shown).toEqual([9, 5])
  await bar.get('input').setValue('跑步')
  await expect.poll(() => bar.text()).toContain('1/2')
  arrive()
  // 7 is the newest match for 跑步. It must still be reached, although the jump to 5 was running
  // when the word was typed.
  await expect.poll(() => shown).toEqual([9, 5, 7])
})
