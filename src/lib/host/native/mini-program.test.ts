/*
 * Runs the page's side of the mini-program against a fake host. Sharing, opening a link and saving
 * a file each end in `navigateTo` with the address of a mini-program page; the tests read these
 * addresses back from the recorded calls and choose the host's answer. The recorded calls, that
 * answer and the share version in the session storage are shared, so they are reset before each
 * test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { toast as sonner } from 'vue-sonner'
import * as native from '.'
import { signPageInAs } from '../../../../tests/support/client.ts'
import { startService } from '../../../../tests/support/service.ts'
import '../../../../service/fake-host.ts'
import { post } from '@/lib/requests/requests'
import { saveFileInMiniProgram } from '@/lib/api/mini-program-files'
import { markToastHostReady } from '@/lib/toast'

// Hoisted above the imports, so that the kind is already stored when the fake host's module is
// evaluated.
vi.hoisted(() => sessionStorage.setItem('fake-host.kind', 'mini-program'))
markToastHostReady()

const opened = () => fakeHost.calls.map(({ options }) => (options as { url: string }).url)
const answerNavigation = (answer: () => unknown) => {
  fakeHost.answers.miniProgram!.navigateTo = answer
}

beforeEach(() => {
  // 2 is the lowest version whose share page is given short links.
  sessionStorage.setItem('klvr.miniProgramShareVersion', '2')
  fakeHost.calls.length = 0
  answerNavigation(() => true)
})

test('a page opened by the mini-program saves the mini-program’s parameters for the tab and removes them from the address', () => {
  history.replaceState({ kept: 1 }, '', '/app?klvr_mp=1&klvr_mpsv=3&code=A1#/home')
  native.captureMiniProgramEntryFlag()
  expect([location.search, location.hash, history.state]).toEqual(['?code=A1', '#/home', { kept: 1 }])
  expect(sessionStorage.getItem('klvr.miniProgramShareVersion')).toBe('3')
})

test('a long title or summary that is shared is cut between two characters, never within an emoji', async () => {
  // Each 🏃 takes two UTF-16 units, so cutting by string length could split one. The cut counts
  // code points instead: 28 of the 40 remain whole.
  const share = { kind: 'activity', title: '跑'.repeat(60), summary: '🏃'.repeat(40) }
  expect(await native.shareToMiniProgram({ urlOrPath: 'https://strivon.example/s/aB_1-2', ...share })).toBe(
    true,
  )
  const query = new URLSearchParams(opened()[0]!.split('?')[1])
  expect(Object.fromEntries(query)).toEqual({
    path: '/s/aB_1-2',
    kind: 'activity',
    title: '跑'.repeat(40),
    summary: '🏃'.repeat(28),
  })
})

// In the second case the path is still valid, as 128 characters are the most that a token may
// have. But an emoji takes 12 characters when encoded, so title, time and summary, cut to 40, 18
// and 28, need 1032, over the limit of 1000 for the whole address.
test.each([
  ['it is too old for short links', '1', '/s/abc', '跑'],
  ['its address would be too long', '2', `/s/${'a'.repeat(128)}`, '🏃'.repeat(40)],
  ['the path isn’t a share link', '2', '/s/thought/12', '跑'],
])('the mini-program’s share page isn’t opened if %s', async (_, version, urlOrPath, text) => {
  sessionStorage.setItem('klvr.miniProgramShareVersion', version)
  const share = { urlOrPath, kind: 'plan', title: text, when: text, summary: text }
  expect(await native.shareToMiniProgram(share)).toBe(false)
  expect(opened()).toEqual([])
})

test('a link that the mini-program can’t open is copied; of a mail link, only the mail address', async () => {
  const copied = vi.fn<(text: string) => Promise<void>>().mockResolvedValue()
  // This clipboard has no `write`, so copying from a promise fails, and `copyText` waits for the
  // text and uses `writeText`.
  vi.stubGlobal('navigator', { ...navigator, userAgent: '', clipboard: { writeText: copied } })
  answerNavigation(() => false)
  await native.openExternalUrl('mailto:coach@strivon.example?subject=x')
  await native.openExternalUrl('https://elsewhere.example/a?b=1')
  expect(copied.mock.calls).toEqual([['coach@strivon.example'], ['https://elsewhere.example/a?b=1']])
})

test('a mini-program that doesn’t answer within 5 seconds counts as one that refuses', async () => {
  vi.useFakeTimers()
  answerNavigation(() => new Promise(() => {}))
  const answer = native.openMiniProgramLinkPage('https://elsewhere.example/')
  // The timer is set only after the bridge has been awaited, so the time must be advanced
  // asynchronously to let that happen first.
  await vi.advanceTimersByTimeAsync(5000)
  expect(await answer).toBe(false)
  vi.useRealTimers()
})

test('a file is uploaded to the service, and the mini-program’s save page opens only if that succeeded', async () => {
  await startService()
  await signPageInAs('runner')
  const save = () => saveFileInMiniProgram(new Blob(['%PDF']), '课表 & 计划.pdf')
  expect(await save()).toBe(true)
  expect(opened()[0]).toMatch(
    /^\/pages\/save\/index\?id=.+&name=%E8%AF%BE%E8%A1%A8%20%26%20.+\.pdf&kind=file$/,
  )

  const refusal = { path: '/mini-program/files', msg: 'mini-program-file-too-large' }
  await post('/sample/refuse', refusal)
  expect(await save()).toBe(false)
  // The one address left is that of the first, successful save.
  expect(opened()).toHaveLength(1)
  await expect
    .poll(() => sonner.getHistory().at(-1))
    .toMatchObject({ title: '文件太大（超过 15MB），小程序里存不了' })
})
