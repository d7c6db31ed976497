/*
 * Follows people who open a link to a team's sign-up, from the page's first load to the place
 * where they end up. `arrive` prepares the service as the captain, signs somebody in and mounts
 * the landing page; the tests then read the document, press buttons by their text and watch two
 * pieces of shared state, the pending link and the requested message. Strangers get a dialog in
 * which they can join, while a member is taken straight to the message.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { toast as sonner } from 'vue-sonner'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { SampleName } from '../../../service/people.ts'
import { settingsKey, teamSharingApi } from '@/lib/api/preferences'
import type { TrainSet } from '@/lib/api/records'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import { readPendingLink, setPendingLink } from '@/lib/pending-link'
import { refetchAll, useRead } from '@/lib/requests/read'
import { shiftDateKey, todayKey } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { requestedDiscussionMessage } from '../open'
import { markToastHostReady } from '@/lib/toast'
import SignupLanding from './SignupLanding.vue'

markToastHostReady()
afterEach(signPageOut)

const messages = '/team/501/discussion/messages'

async function arrive(person: SampleName, refusal?: object, session?: object) {
  const captain = clientFor(await startService(), 'captain')
  const startAt = new Date(Date.now() + 86_400_000).toISOString()
  // With a session, the sign-up only refers to it by ID. Without one, it brings its own title and
  // a start 24 hours from now.
  const planned = session && (await captain<TrainSet>('POST', '/team/schedule/trainset', session)).data
  const signup = {
    kind: 'SIGNUP',
    ...(planned ? { teamTrainSetId: planned.id } : { title: '新桥来回', startAt }),
    clientRequestId: 'new-bridge',
  }
  const { id: messageId } = (await captain<DiscussionMessage>('POST', messages, signup)).data
  const { code } = (await captain<{ code: string }>('POST', '/team/501/invite-code')).data
  // The refusal must be in place before the page is mounted, or the first load would succeed. The
  // captain's own message has been posted by then.
  if (refusal) await captain('POST', '/sample/refuse', { path: `${messages}/*`, ...refusal })
  await signPageInAs(person)
  setPendingLink('/the-link')
  const props = { request: { teamId: 501, messageId, code } }
  const landing = mount(SignupLanding, { props })
  return { captain, props, landing }
}
/**
 * `mount` leaves the component outside the document, so text found here was rendered into the body
 * by a dialog.
 */
const page = () => document.body.textContent!
/**
 * The text must match in full, and a missing button makes this throw. That is why the tests wait
 * for the dialog's text before they press.
 */
const press = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent!.trim() === name)!.click()

test.each([
  [{ status: 500 }, '加载失败'],
  [{ status: 429 }, '加载失败'],
  [{ status: 404 }, '活动不存在或已删除'],
  [{ msg: 'signup-members-only' }, '仅团队成员可见'],
])(
  'if the service answers %j, a stranger who opens a link to a sign-up reads “%s”',
  async (refusal, text) => {
    await arrive('stranger', refusal)
    await expect.poll(page).toContain(text)
    // Showing the error doesn't use up the link. It is given up only when the dialog is dismissed.
    expect(readPendingLink()).toBe('/the-link')
    press('知道了')
    await expect.poll(readPendingLink).toBeNull()
  },
)

test('a sign-up that couldn’t be loaded can be loaded again in the same dialog', async () => {
  const { captain } = await arrive('stranger', { status: 500 })
  await expect.poll(page).toContain('加载失败')
  // The element is kept so that the last line can tell a dialog that was updated from one that was
  // closed and opened again.
  const dialog = document.querySelector('[role=dialog]')!
  await captain('POST', '/sample/behave')
  press('重试')
  await expect.poll(page).toContain('新桥来回')
  expect(dialog.isConnected).toBe(true)
})

test('a member is taken to a sign-up each time they open its link, but not again when somebody answers the sign-up', async () => {
  const { captain, props, landing } = await arrive('member')
  const { teamId, messageId } = props.request
  const isThere = () => expect.poll(() => requestedDiscussionMessage.value).toEqual({ teamId, messageId })
  await isThere()
  expect(readPendingLink()).toBeNull()
  // Cleared by hand, so that a second jump to the message would be noticed.
  requestedDiscussionMessage.value = null
  await captain('PUT', `${messages}/${messageId}/signup`, { response: 'GOING', paceGroup: null })
  // Brings the captain's answer to the page. The sign-up's data is then new, but the request is
  // still the same object.
  await refetchAll()
  expect(requestedDiscussionMessage.value).toBeNull()
  // A copy with equal values counts as opening the link again: what matters is that the object is
  // new.
  await landing.setProps({ request: { ...props.request } })
  await isThere()
})

test('whoever joins a team for its session finds the session in their calendar, and the team in the settings', async () => {
  const date = shiftDateKey(todayKey(), 2)
  const session = { teamId: 501, date, details: { activityType: 'RUN', name: '新桥来回' } }
  await arrive('stranger', undefined, session)
  // Reads the calendar and the team settings before the stranger joins, so the test passes only if
  // joining brings both up to date.
  const rest = mount({
    setup() {
      const { training } = useTraining({ dateFrom: date, dateTo: date })
      const { data: teams } = useRead([...settingsKey, 'teams'], teamSharingApi.get)
      return () => training.value && teams.value && JSON.stringify([training.value, teams.value])
    },
  })
  // The bracket appears once both reads have answered. Without this wait, the next check would
  // pass on an empty text.
  await expect.poll(() => rest.text()).toContain('[')
  expect(rest.text()).not.toMatch(/新桥来回|江湾跑团/)
  await expect.poll(page).toContain('加入「江湾跑团」并报名')
  press('加入「江湾跑团」并报名')
  // The session's name comes first because `training` is the first entry in the printed array.
  await expect.poll(() => rest.text()).toMatch(/新桥来回.*江湾跑团/)
})

test('whoever has joined the team, but wasn’t signed up, is told so, and taken to the sign-up to try again', async () => {
  const { captain, props } = await arrive('stranger')
  const { teamId, messageId } = props.request
  // Only the answer to the sign-up is refused, so joining the team still succeeds and the two
  // steps come apart.
  await captain('POST', '/sample/refuse', { path: `${messages}/${messageId}/signup`, status: 500 })
  // The spy must be there before the button is pressed, or the message could be missed.
  const error = vi.spyOn(sonner, 'error')
  await expect.poll(page).toContain('加入「江湾跑团」并报名')
  press('加入「江湾跑团」并报名')
  await expect.poll(() => requestedDiscussionMessage.value).toEqual({ teamId, messageId })
  await expect.poll(() => error.mock.lastCall?.[0]).toBe('已加入「江湾跑团」，但没报上名，请再报一次')
})
