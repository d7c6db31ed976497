/*
 * Tests the sharing of body data, first through mounted pages and dialogs with a sample service,
 * then through the text functions alone. Each mounted test begins with `arrive`, which signs the
 * page in and returns a separate client for the runner. Changes made through that client bypass
 * the page, so the tests invalidate cached data or poll until the screen follows.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { sampleId, type SampleName } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { InjurySharing, InjurySharingTeam } from '@/lib/api/injuries'
import { profileKey } from '@/lib/api/profile'
import { invalidate } from '@/lib/requests/read'
import { bodyKey } from '@/lib/api/status'
import BodyStatusPage from '../status/BodyStatusPage.vue'
import BodySharingPanel from './BodySharingPanel.vue'
import InjuryConsentDialog from './InjuryConsentDialog.vue'
import { audienceTexts, injuryAudiences, type HealthSharing } from './sharing-texts'

afterEach(signPageOut)

/**
 * `name` decides who looks at the page, but the returned client belongs to the runner in every
 * case. That way the captain can look on while the runner changes settings.
 */
async function arrive(name: SampleName) {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs(name)
  return {
    runner,
    // No number of times is given here, so a test calls `behave` before it expects the path to
    // answer again.
    refuse: (path: string) => runner('POST', '/sample/refuse', { path, msg: 'busy' }),
    behave: () => runner('POST', '/sample/behave'),
    teams: async () => (await runner<InjurySharing>('GET', '/injuries/sharing')).data.teams!,
  }
}
/**
 * Searches the whole document for an exact text or label, and throws if no button has it.
 */
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button')]
    .find((button) => [button.textContent?.trim(), button.getAttribute('aria-label')].includes(name))!
    .click()
const shown = () => document.body.textContent ?? ''

test('the preview shows what team mates see of the runner, without stamina if that isn’t shared', async () => {
  const { runner } = await arrive('runner')
  mount(BodySharingPanel, { attachTo: document.body })
  await expect.poll(shown).toMatch(/队友看到的你.*体力 \d/)
  await runner('PATCH', '/ai/athlete-profile', { shareStaminaWithTeam: false })
  // The change came from the other client, so the page would keep its cached profile without this.
  await invalidate(...profileKey)
  await expect.poll(shown).not.toMatch(/队友看到的你.*体力 \d/)
})

test('sharing settings that can’t be read aren’t shown as off, and a change is shown even if the service’s answer is lost', async () => {
  const { runner, refuse, behave, teams } = await arrive('runner')
  const [first] = await teams()
  await runner('PUT', `/team/${first!.teamId}/health-sharing?shared=true&scope=ADMINS`)
  await refuse('/injuries/sharing')
  await refuse('/user/*-sharing')
  const panel = mount(BodySharingPanel, { attachTo: document.body })
  // Splitting gives one piece more than there are matches, so 4 pieces mean that the notice
  // appears three times.
  await expect.poll(() => shown().split('同队能不能看暂时没读到').length).toBe(4)
  expect(shown()).not.toMatch(/还没加入|还没开/)
  await expect.poll(() => panel.findAll('[role=switch]').length).toBe(1)

  await behave()
  for (const retry of panel.findAll('[role=alert] button')) await retry.trigger('click')
  const wednesday = () => panel.find('[aria-label="周三夜跑看伤病详情"]').attributes('aria-checked')
  await expect.poll(wednesday).toBe('false')
  const river = () => panel.find('[aria-label="江湾跑团看伤病详情"]').attributes('aria-checked')
  // Sharing with the admins alone counts as switched on.
  expect(river()).toBe('true')
  // The service makes the change but its answer gets lost. The switch has to show the new state
  // all the same, and the list read below confirms that it was stored.
  await runner('POST', '/sample/cut', { path: '/team/*/health-sharing' })
  press('周三夜跑看伤病详情')
  await expect.poll(wednesday).toBe('true')
  expect((await teams()).map(({ scope }) => scope)).toEqual(['ADMINS', 'TEAM'])

  // Sharing with the captain and the admins alone can be switched off, too.
  await runner('POST', '/sample/behave')
  press('江湾跑团看伤病详情')
  await expect.poll(river).toBe('false')
  expect((await teams()).map(({ scope }) => scope)).toEqual(['NONE', 'TEAM'])
})

test('if sharing injuries with a team fails, the team stays chosen for another attempt', async () => {
  const { runner, refuse, behave, teams } = await arrive('runner')
  const [river] = await teams()
  await runner('PUT', `/team/${river!.teamId}/health-sharing?shared=true&scope=ADMINS`)
  // Read again after the change, so that the dialog gets the first team as already shared with its
  // admins.
  const asked = await teams()
  const [, wednesday] = asked as [InjurySharingTeam, InjurySharingTeam]
  const dialog = mount(InjuryConsentDialog, {
    props: { open: true, teams: asked },
    attachTo: document.body,
  })
  await expect.poll(() => shown()).toContain('公开给选中的 1 个队')

  // Matches only the second team, the one that the dialog has chosen.
  await refuse(`/team/${wednesday.teamId}/*`)
  press('公开给选中的 1 个队')
  await expect.poll(() => shown()).toContain('设置失败')
  expect(dialog.emitted('done')).toBeUndefined()
  // New props must not reset the choice: the button below still has to name one team.
  await dialog.setProps({ teams: [wednesday] })
  await behave()
  press('公开给选中的 1 个队')
  // The outer list holds the events, the next one an event's arguments. So `done` came once, with
  // a list of one team.
  await expect.poll(() => dialog.emitted('done')).toEqual([[[wednesday.teamId]]])
  expect((await teams()).map(({ scope }) => scope)).toEqual(['ADMINS', 'TEAM'])
})

test('what a team mate no longer shares disappears from their page', async () => {
  const { runner } = await arrive('captain')
  const page = mount(BodyStatusPage, { props: { userId: sampleId.runner }, attachTo: document.body })
  await expect.poll(() => page.text()).toContain('和他自己近 28 天比')
  expect(page.text()).not.toContain('状态管理')
  // The captain sees the injury's details until the runner stops sharing them.
  const isClosed = () => page.text().includes('伤的细节要他自己开给你们队才看得到')
  // The page has finished loading by now, so the missing notice isn't just a matter of time.
  expect(isClosed()).toBe(false)
  await runner('PUT', '/team/501/health-sharing?shared=false')
  await invalidate(...bodyKey)
  await expect.poll(isClosed).toBe(true)
  await runner('PATCH', '/ai/athlete-profile', { shareStaminaWithTeam: false })
  await invalidate(...bodyKey)
  await expect.poll(() => page.text()).toContain('看不到')
  await runner('PUT', '/user/member-status-sharing', { memberStatusShared: false })
  await invalidate(...bodyKey)
  // Compares the whole text, so that nothing else may remain on the page.
  await expect.poll(() => page.text()).toBe('他关了身体状况共享，看不到')
})

/**
 * Stands in for the naming function with fixed words; a key it doesn't know is returned unchanged.
 */
const plain = (key: string) => ({ teammate: '队友', owner: '群主', admin: '管理员' })[key] ?? key
const viewers = [
  { name: '周遥', role: 'OWNER' },
  { name: '小满', role: 'ADMIN' },
]
const river = { teamId: 1, teamName: '江湾跑团', shared: true, scope: 'TEAM', viewers }
const wednesday = { teamId: 2, teamName: '周三夜跑', shared: false }

// Audiences with equal names are merged into one entry, as in the first case. In the third, the
// nights are shared with a team but left out, because the summary is off. In the last, undefined
// is reported as unread, whereas a list without shared teams adds nothing.
test.each<[string, HealthSharing, string[]]>([
  [
    'one of two teams sees everything',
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
    'some settings can’t be read',
    { summary: undefined, nights: undefined, injuries: [river] },
    ['同队能不能看暂时没读到，再试一次', '每一晚的数：暂时没读到 · 伤病详情：江湾跑团'],
  ],
])('one or two lines say who sees which data: %s', (_, sharing, texts) => {
  expect(audienceTexts(sharing, plain)).toEqual(texts)
})

// A single audience that sees nothing is given without a team name. If the summary's setting is
// unknown, a team without access yields no text at all, hence the empty list.
test.each<[string, InjurySharingTeam[], boolean | undefined, string[]]>([
  [
    'teammates see the summary',
    [river, wednesday],
    true,
    ['江湾跑团：队友可见；周遥（队长）、小满可回复与改状态', '周三夜跑：队友仅见部位、天数、训练状态与疼痛'],
  ],
  [
    'nobody sees the summary',
    [{ ...river, scope: 'ADMINS' }, wednesday],
    false,
    ['江湾跑团：仅周遥（队长）、小满可见与回复', '周三夜跑：仅自己可见'],
  ],
  ['nothing is shared', [wednesday], false, ['仅自己可见']],
  ['the summary’s sharing is unknown', [wednesday], undefined, []],
])('who sees an injury if %s', (_, teams, isSummaryShared, texts) => {
  expect(injuryAudiences(teams, isSummaryShared, plain)).toEqual(texts)
})
