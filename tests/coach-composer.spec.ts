/*
 * Checks what can go into a question to the coach: pictures, speech, mentioned teammates and the
 * settings for the answer. The tests run once on a phone's screen and once on a wide one, and
 * begin with `openCoach`, which opens the coach's page and waits for a turn. They fill the
 * composer in different ways and then look at the sent turn, the text that was entered or the
 * request itself.
 */
import type { Page } from '@playwright/test'
import { chromium } from '../playwright.config.ts'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

// Chromium's fake microphone, which beeps
test.use({
  launchOptions: { executablePath: chromium, args: ['--use-fake-device-for-media-stream'] },
})

async function openCoach(page: Page) {
  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await openAppAs(page, 'runner', '/#/ai')
  await expect(lastTurn(page)).toBeVisible()
}
const composer = (page: Page) => page.getByRole('textbox', { name: '问Orv教练' })
const lastTurn = (page: Page) => page.getByRole('article').last()
/**
 * `exact` has no effect on a regular expression, so a pattern can match just the beginning of a
 * name.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/**
 * The pictures have the same content, so they can only be told apart by their names.
 */
const picture = (name: string) => ({
  name,
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
})

for (const [screen, viewport] of Object.entries({
  phone: { width: 390, height: 844 },
  wide: { width: 1280, height: 800 },
})) {
  test.describe(`on a ${screen} screen`, () => {
    test.use({ viewport })

    test('a question is sent with its picture, but without one that was removed before', async ({ page }) => {
      await openCoach(page)
      await page.getByLabel('图片', { exact: true }).setInputFiles([picture('膝盖.png'), picture('鞋.png')])
      await expect(button(page, /^移除图片/)).toHaveCount(2)
      await button(page, '移除图片 膝盖.png').click()
      await expect(button(page, '移除图片 膝盖.png')).toHaveCount(0)
      // The picture that is left has to outlast a reload, and the removed one mustn't come back
      // with it.
      await page.reload()
      await expect(button(page, /^移除图片/)).toHaveCount(1)
      await composer(page).fill('这双还能跑吗')
      await composer(page).press('Enter')
      await expect(lastTurn(page)).toContainText('这双还能跑吗')
      await expect(lastTurn(page).getByRole('img', { name: '鞋.png' })).toBeVisible()
      await expect(lastTurn(page).getByRole('img', { name: '膝盖.png' })).toHaveCount(0)
      await expect(button(page, /^移除图片/)).toHaveCount(0)
    })

    test('a question can be spoken, and the microphone is only on for as long as that takes', async ({
      page,
      context,
    }) => {
      // Has to be added before the page opens, so that the app gets the wrapped `getUserMedia`
      // from its first call on.
      await page.addInitScript(() => {
        const { mediaDevices } = navigator
        // Without `bind` the browser's method would lose the object it belongs to and refuse the
        // call.
        const ask = mediaDevices.getUserMedia.bind(mediaDevices)
        const tracks: MediaStreamTrack[] = []
        // The microphone counts as on while at least one track that was ever handed out hasn't
        // ended, so a recording that is left running can't go unnoticed.
        Object.assign(window, { isListening: () => tracks.some(({ readyState }) => readyState === 'live') })
        mediaDevices.getUserMedia = async (wanted) => {
          const stream = await ask(wanted)
          tracks.push(...stream.getTracks())
          return stream
        }
      })
      const isListening = () =>
        page.evaluate(() => (window as unknown as { isListening: () => boolean }).isListening())
      const speak = button(page, '说话，转成文字')
      const time = page.getByRole('timer')
      // Back ends a recording a moment later, and with it one that has just begun.
      const startSpeaking = () =>
        expect(async () => {
          // On a repeated try a recording may be running already, and then there is no button to
          // press.
          if (await speak.isVisible()) await speak.click()
          // "0:00" doesn't match, but "0:01" does, so the clock must really have started.
          await expect(time).toHaveText(/^0:(?!00)/, { timeout: 2000 })
        }).toPass()
      await openCoach(page)

      // Tried without permission first. The refusal must leave the composer usable for typing.
      await speak.click()
      await expect(page.getByText('无麦克风权限，请在系统设置中允许后重试')).toBeVisible()
      await composer(page).fill('打字也行')
      await expect(composer(page)).toHaveValue('打字也行')
      await composer(page).fill('')

      await context.grantPermissions(['microphone'])
      await startSpeaking()
      expect(await isListening()).toBe(true)
      expect(await accessibilityFaultsOn(page)).toEqual([])
      // Going back ends the recording but stays on the coach's page.
      await page.goBack()
      await expect(speak).toBeVisible()
      expect(await isListening()).toBe(false)

      await startSpeaking()
      // Leaving the page during a recording has to turn the microphone off as well.
      await page.evaluate(() => location.assign('#/home'))
      await expect.poll(isListening).toBe(false)
      await page.goBack()

      await startSpeaking()
      await button(page, '说完了').click()
      await expect(composer(page)).toHaveValue('上次间歇跑得怎么样')
      await expect(composer(page)).toBeFocused()
      expect(await isListening()).toBe(false)
    })

    test('a teammate can be found by pinyin and mentioned in a question', async ({ page }) => {
      await openCoach(page)
      const turns = await page.getByRole('article').count()
      const people = page.getByRole('listbox', { name: '选择要问的队友' }).getByRole('option')
      await composer(page).fill('比一比')
      // Moves the cursor in front of the text, so that the mention is inserted there and what
      // follows must be kept.
      await composer(page).press('Home')
      await page.keyboard.type('@')
      await expect(people).toHaveCount(8)
      expect(await accessibilityFaultsOn(page)).toEqual([])
      await page.keyboard.type('laos')
      await expect(people).toHaveText([/老宋.*昵称 宋知行/])
      await page.keyboard.press('Escape')
      await expect(people).toHaveCount(0)
      // Escape closes the list only for the moment. The next letter makes the search "laoso" and
      // opens it again.
      await page.keyboard.type('o')
      await expect(people).toHaveCount(1)
      await page.keyboard.press('Enter')
      await expect(composer(page)).toHaveValue('@宋知行 比一比')
      await page.keyboard.type('和我')
      await expect(composer(page)).toHaveValue('@宋知行 和我比一比')
      // Enter has chosen a teammate from the list and mustn't have sent the question too.
      await expect(page.getByRole('article')).toHaveCount(turns)

      // Chosen with a click
      await composer(page).fill('@gm')
      await people.filter({ hasText: '高明' }).click()
      await expect(composer(page)).toHaveValue('@高明 ')
      await page.keyboard.type('上次间歇跑得怎么样')
      await page.keyboard.press('Enter')
      await expect(lastTurn(page)).toContainText('高明最近一次间歇')
    })

    test('the settings for the coach’s answers are remembered', async ({ page }) => {
      await openCoach(page)
      await composer(page).click()
      const settings = button(page, /^回答设置/)
      const panel = page.getByRole('dialog', { name: '回答设置' })
      await settings.click()
      await panel.getByRole('slider', { name: '回答详略' }).press('ArrowLeft')
      await panel.getByRole('slider', { name: '思考强度' }).press('ArrowRight')
      await button(page, 'Orv 快答').click()
      expect(await accessibilityFaultsOn(page)).toEqual([])
      // On this page going back closes the open settings first.
      await page.goBack()
      await expect(panel).toBeHidden()

      await page.reload()
      await composer(page).fill('组间歇多久')
      await expect(settings).toHaveAccessibleName('回答设置：详略简答，思考思考高')
      // Waits from before the press on, so that the request can't slip by. Its body shows that the
      // remembered settings are used and not merely displayed.
      const asked = page.waitForRequest('**/chat-stream')
      await composer(page).press('Enter')
      expect((await asked).postDataJSON()).toMatchObject({
        depth: 'brief',
        reasoningEffort: 'high',
        model: 'orv-swift',
      })
    })
  })
}
