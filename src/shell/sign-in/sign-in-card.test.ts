/*
 * Mounts the sign-in card against a sample service and uses it as a visitor would, finding fields
 * by their Chinese labels. `openCard` clears what an earlier test left, starts the service, and
 * then mounts and fills the card. Where a result arrives later, the tests poll for it.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { dropCsrfToken } from '@/lib/requests/csrf'
import { post } from '@/lib/requests/requests'
import { useUserStore } from '@/lib/account/user'
import { markSignedOut } from '@/lib/session'
import { startService } from '../../../tests/support/service.ts'
import { LANDING_COPY } from '../landing/texts'
import SignInCard from './SignInCard.vue'
import type { SignInMode } from './useSignIn'

const copy = LANDING_COPY.zh

async function openCard(mode: SignInMode, filled: Record<string, string>) {
  // The token and session of an earlier test belong to another sample world.
  dropCsrfToken()
  markSignedOut()
  await startService()
  // Attached to the document, because an element outside it can't take the focus that a later test
  // looks for.
  const card = mount(SignInCard, {
    props: { copy, mode },
    attachTo: document.body,
  })
  for (const [label, text] of Object.entries(filled)) {
    await card.get(`[aria-label="${label}"]`).setValue(text)
  }
  // Without this tick, a complete form would still stop at `needAgreement`.
  await card.get('[type=checkbox]').setValue(true)
  return { card, user: useUserStore() }
}

test('a visitor who registers is signed in, even if they switch the card to signing in before the answer arrives', async () => {
  const { card, user } = await openCard('register', {
    用户名: 'xiaohe',
    密码: 'a-long-secret',
    昵称: '小禾',
    邮箱: 'xiaohe@example.com',
    性别: 'FEMALE',
  })
  await card.get('form').trigger('submit')
  // The switch empties the form, so the sign-in that follows depends on the name and password that
  // `register` copied before sending.
  await card.setProps({ mode: 'login' })
  await expect.poll(() => user.isLoggedIn).toBe(true)
  expect(await user.refreshCurrentUser()).toMatchObject({ data: { nickname: '小禾' } })
})

test('if the answer to a registration is lost, the next attempt signs in to the new account', async () => {
  const { card, user } = await openCard('register', {
    用户名: 'xiaohe',
    密码: 'a-long-secret',
    昵称: '小禾',
    邮箱: 'xiaohe@example.com',
    性别: 'FEMALE',
  })
  await post('/sample/cut', { path: '/user', method: 'POST', times: 1 })
  await card.get('form').trigger('submit')
  // The alert shows that the first attempt is over. An earlier submit could be lost, since
  // `submit` returns at once while `user.loading` is true.
  await expect.poll(() => card.find('[role=alert]').exists()).toBe(true)
  await card.get('form').trigger('submit')
  await expect.poll(() => user.isLoggedIn).toBe(true)
})

test.each<[SignInMode, Record<string, string>, keyof typeof copy.card.error, string]>([
  ['login', {}, 'needAccountAndPassword', '用户名或邮箱'],
  ['login', { 用户名或邮箱: 'runner' }, 'needAccountAndPassword', '密码'],
  ['register', { 用户名: 'xiaohe', 密码: 'short' }, 'passwordLength', '密码'],
  ['register', { 用户名: 'xiaohe', 密码: 'a-long-secret', 昵称: '小禾', 邮箱: 'xiaohe' }, 'badEmail', '邮箱'],
])(
  'in the mode %s, after filling in %o, the card itself reports %s and puts the cursor into the field %s',
  async (mode, filled, mistake, label) => {
    const { card } = await openCard(mode, filled)
    // A click goes through the browser's own form validation, which a dispatched submit event
    // would skip.
    card.get<HTMLButtonElement>('[type=submit]').element.click()
    await expect.poll(() => document.activeElement?.getAttribute('aria-label')).toBe(label)
    expect(card.get('[role=alert]').text()).toBe(copy.card.error[mistake])
    // Two cases in a row expect the focus in 密码, so a card left in the document could satisfy the
    // next one's poll.
    card.unmount()
  },
)

test('the card says what is missing now, not what the service refused before', async () => {
  const { card } = await openCard('login', { 用户名或邮箱: 'nobody', 密码: 'a-long-secret' })
  await card.get('form').trigger('submit')
  await expect.poll(() => card.get('[role=alert]').text()).toBe('账号不存在，请检查用户名或邮箱')
  await card.get('[type=checkbox]').setValue(false)
  await card.get('form').trigger('submit')
  // No polling: the missing agreement is found before any request. The old refusal must be cleared
  // first, because `error` prefers `user.error` to the card's own mistake.
  expect(card.get('[role=alert]').text()).toBe(copy.card.error.needAgreement)
})

test('while their picture is still being compressed, a visitor can’t register, but can sign in', async () => {
  const { card } = await openCard('register', {})
  const large = new File([new Uint8Array(2 * 1024 * 1024)], 'me.jpg', { type: 'image/jpeg' })
  const picker = await vi.waitFor(() => card.get('[type=file]'), 60_000)
  // A script can't assign a plain array to `files`, so the property is redefined on the element.
  Object.defineProperty(picker.element, 'files', { value: [large] })
  // A bare `EventTarget` never fires `load` by itself, so the picture stays unfinished for the
  // rest of the test.
  vi.stubGlobal('Image', EventTarget)
  await picker.trigger('change')
  const canSubmit = () => card.get('[type=submit]').attributes('disabled') === undefined
  expect(canSubmit()).toBe(false)
  await card.setProps({ mode: 'login' })
  expect(canSubmit()).toBe(true)
})
