import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import type { SampleName } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { BodyStatus } from '@/lib/api/status'
import StaminaBlock from './StaminaBlock.vue'
import { useStamina } from '@/training/stamina/useStamina'

afterEach(signPageOut)

async function openBlock(person: SampleName, broken: string[] = []) {
  const call = clientFor(await startService(), person)
  for (const path of broken) await call('POST', '/sample/refuse', { path, msg: 'internal-error' })
  await signPageInAs(person)
  return { block: mountBlock(), call }
}
function mountBlock() {
  const Block = defineComponent(() => {
    const stamina = useStamina()
    return () => h(StaminaBlock, { stamina })
  })
  return mount(Block, { attachTo: document.body })
}

test('the stamina score is the same whether it comes from the body status, the day’s record or the training', async () => {
  const scoreOf = async (broken?: string[]) => {
    const { block } = await openBlock('runner', broken)
    await expect.poll(() => block.find('[role=img]').exists()).toBe(true)
    const score = /体力 \d+ \/ 100/.exec(block.get('[role=img]').attributes('aria-label')!)![0]
    const { length: reasons } = block.findAll('li')
    block.unmount()
    await signPageOut()
    return { score, reasons }
  }
  const { score, reasons } = await scoreOf()
  expect(reasons).toBeGreaterThan(0)
  expect(await scoreOf(['/status/me/body'])).toEqual({ score, reasons })
  expect(await scoreOf(['/status/me/body', '/schedule/stamina'])).toEqual({ score, reasons: 0 })
})

test('if neither score nor training can be read, the block says so, and reads them again when asked to', async () => {
  const { block, call } = await openBlock('runner', ['/status/me/body', '/schedule/*'])
  await expect.poll(() => block.text()).toContain('训练状态暂时无法读取')
  await call('POST', '/sample/behave', {})
  await block.get('button').trigger('click')
  await expect.poll(() => block.find('[role=img]').exists()).toBe(true)
})

test('a runner whose score of today isn’t ready yet is told so, and sees the score on returning a minute later', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const call = clientFor(await startService(), 'runner')
  const { data } = await call<BodyStatus>('GET', '/status/me/body')
  const unscored = { ...data, readiness: null, status: { ...data.status, stamina: null } }
  for (const [path, data] of Object.entries({ '/status/me/body': unscored, '/schedule/stamina': [] }))
    await call('POST', '/sample/refuse', { path, status: 200, body: { code: 200, data }, times: 1 })
  await signPageInAs('runner')
  const block = mountBlock()
  await expect.poll(() => block.text()).toBe('今天的状态还在计算')
  vi.setSystemTime(Date.now() + 60_000)
  dispatchEvent(new Event('focus'))
  await expect.poll(() => block.find('[role=img]').exists()).toBe(true)
  vi.useRealTimers()
})
