import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { faults, type Fault } from '../../../service/faults.ts'
import { injurySharing, sharingOf } from '../../../service/health-sharing.ts'
import { sampleId, type SampleName } from '../../../service/people.ts'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { InjurySharingTeam } from '@/lib/api/injuries'
import { changed } from '@/lib/api/read'
import { bodyKey } from '@/lib/api/status'
import BodyStatusPage from '../status/BodyStatusPage.vue'
import BodySharingPanel from './BodySharingPanel.vue'
import InjuryConsentDialog from './InjuryConsentDialog.vue'
import { audienceTexts, type Sharing } from './sharing-texts'

afterEach(signOutPage)

async function arrive(name: SampleName) {
  const { world } = await startService()
  setActivePinia(createPinia())
  await signInPage(name)
  return {
    world,
    own: sharingOf(world, sampleId.runner),
    trouble: (...list: Fault[]) => void (faults(world).list = list),
  }
}
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button')]
    .find((button) => [button.textContent?.trim(), button.getAttribute('aria-label')].includes(name))!
    .click()
const shown = () => document.body.textContent ?? ''

test('what can’t be read is no “nobody”, and an answer that was lost no “unchanged”', async () => {
  const { own, trouble } = await arrive('runner')
  const lost = { refusal: { msg: 'busy' } }
  trouble({ path: '/injuries/sharing', ...lost }, { path: '/user/*-sharing', ...lost })
  const panel = mount(BodySharingPanel, { attachTo: document.body })
  await expect.poll(() => shown().split('同队能不能看暂时没读到').length).toBe(4)
  expect(shown()).not.toMatch(/还没加入|还没开/)
  expect(panel.findAll('[role=switch]')).toHaveLength(1)

  trouble()
  for (const retry of panel.findAll('[role=alert] button')) await retry.trigger('click')
  const wednesday = () => panel.find('[aria-label="周三夜跑看伤病详情"]').attributes('aria-checked')
  await expect.poll(wednesday).toBe('false')
  trouble({ path: '/team/*/health-sharing', cutAfter: 0 })
  press('周三夜跑看伤病详情')
  await expect.poll(wednesday).toBe('true')
  expect([...own.injuries.values()]).toEqual(['TEAM', 'TEAM'])
})

test('two teams are decided one after another, and a failure in between loses no tick', async () => {
  const { world, own, trouble } = await arrive('runner')
  const [river, wednesday] = [...injurySharing(world, sampleId.runner).teams] as [
    InjurySharingTeam,
    InjurySharingTeam,
  ]
  own.injuries.set(river.teamId, 'ADMINS')
  const { teams } = injurySharing(world, sampleId.runner)
  const dialog = mount(InjuryConsentDialog, { props: { open: true, teams }, attachTo: document.body })
  await expect.poll(() => shown()).toContain('公开给选中的 1 个队')

  trouble({ path: `/team/${wednesday.teamId}/*`, refusal: { msg: 'busy' } })
  press('公开给选中的 1 个队')
  await expect.poll(() => shown()).toContain('设置失败')
  expect(dialog.emitted('done')).toBeUndefined()
  await dialog.setProps({ teams: [teams[1]!] })
  trouble()
  press('公开给选中的 1 个队')
  await expect.poll(() => dialog.emitted('done')).toEqual([[[wednesday.teamId]]])
  expect([...own.injuries.values()]).toEqual(['ADMINS', 'TEAM'])
})

test('what a teammate no longer shows is gone at once', async () => {
  const { own } = await arrive('captain')
  const page = mount(BodyStatusPage, { props: { userId: sampleId.runner }, attachTo: document.body })
  await expect.poll(() => page.text()).toContain('和他自己近 28 天比')
  expect(page.text()).not.toContain('状态管理')
  own.summary = false
  await changed(...bodyKey)
  await expect.poll(() => page.text()).toBe('他关了身体状况共享，看不到')
})

const plain = (key: string) => ({ teammate: '队友', owner: '群主', admin: '管理员' })[key] ?? key
const river = { teamId: 1, teamName: '江湾跑团', shared: true, scope: 'TEAM' }
const wednesday = { teamId: 2, teamName: '周三夜跑', shared: false }

test.each<[string, Sharing, string[]]>([
  [
    'to one of two teams',
    { summary: true, nights: [river, wednesday], injuries: [river, wednesday] },
    ['队友看得到这页的摘要', '每一晚的数、伤病详情：江湾跑团'],
  ],
  [
    'the summary alone',
    { summary: true, nights: [wednesday], injuries: [wednesday] },
    ['队友看得到这页的摘要'],
  ],
  [
    'injuries without the summary',
    { summary: false, nights: [river], injuries: [{ ...river, scope: 'ADMINS' }] },
    ['你关了共享，队友看不到这页', '伤病详情：江湾跑团的群主和管理员'],
  ],
  [
    'half unread',
    { summary: undefined, nights: undefined, injuries: [river] },
    ['同队能不能看暂时没读到，再试一次', '每一晚的数：暂时没读到 · 伤病详情：江湾跑团'],
  ],
])('what is shared, %s, is told in a line or two', (_, sharing, texts) => {
  expect(audienceTexts(sharing, plain)).toEqual(texts)
})
