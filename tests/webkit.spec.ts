/*
 * Drives a WebKit browser through three journeys against the app: the coach's wrapped advice, a
 * half-written question that survives a reload, and sharing a run. The `phone` fixture gives each
 * test its own browser and sample world. Functions handed to `phone.run` work on the document in
 * WebKit, so they use just their arguments and browser globals. Playwright's own `page` only helps
 * to examine pictures that WebKit has made.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { test as base, expect } from '@playwright/test'
import type { ScheduleData } from '../src/lib/api/records.ts'
import { dayAgo } from './support/journey.ts'
import { readQrCode } from './support/scan.ts'
import { hasWebKit, openWebKit } from './support/webkit.ts'

/** The clock of WebKit's page can't be changed, so this journey and its sample world use the machine's date. */
const test = base.extend<{ phone: Awaited<ReturnType<typeof openWebKit>> }>({
  // The world's name is kept before a test opens the app, and the time in it gives a retry fresh
  // data. Playwright resumes after `use` even when the test has failed, so the world is forgotten
  // then, too; `finally` also closes the browser if the preparation fails.
  phone: async ({ baseURL, request }, use, { outputDir, testId }) => {
    const phone = await openWebKit(outputDir)
    try {
      const world = `${testId}-${Date.now()}`
      await phone.open(`${baseURL}/favicon.svg`)
      await phone.keep('sample-world', world)
      await use(phone)
      await request.post('/api/sample/forget', { headers: { 'X-Sample-World': world } })
    } finally {
      phone.close()
    }
  },
})
test.skip(!hasWebKit, 'There is no WebKit here.')

/** The visible texts in an element: those whose middle isn't covered */
const inSight = (place: string) =>
  [...document.querySelectorAll(`${place} *`)]
    .filter((element) => {
      // Elements with children are left out, so that a text isn't repeated by its ancestors. With
      // left 10 and width 40, the point tested is at 30. Outside the viewport `elementFromPoint`
      // gives null, so texts that need scrolling don't count.
      const { left, top, width, height } = element.getBoundingClientRect()
      return (
        !element.children.length && document.elementFromPoint(left + width / 2, top + height / 2) === element
      )
    })
    .map(({ textContent }) => textContent?.trim())
    .join(' ')

/** Not the latest run, because its page may ask how it felt */
async function earlierRunWithRoute(dateFrom: string, dateTo: string) {
  const answer = await fetch(`/api/schedule/query?${new URLSearchParams({ dateFrom, dateTo })}`)
  const { trainResults }: ScheduleData = (await answer.json()).data
  // The first result with a route wins, so the choice depends on the order of the answer. Without
  // one, this throws.
  return trainResults.find(({ summary }) => summary?.routePolyline)!.trainResult.id
}

async function signIn(phone: Awaited<ReturnType<typeof openWebKit>>, baseURL: string) {
  await phone.open(`${baseURL}/`)
  await phone.press('中文')
  await phone.write('用户名或邮箱', 'runner')
  await phone.write('密码', 'strivon-sample')
  await phone.press('我已阅读并同意《服务协议》和《隐私政策》')
  await phone.press('登录')
  await phone.press('主页')
}

/** How dark the darkest pixel of each line is, from 0 to 255; in the upper half, without what underlines it */
async function inkIn({ picture, lines }: { picture: string; lines: DOMRect[] }) {
  const image = new Image()
  image.src = `data:image/png;base64,${picture}`
  await image.decode()
  const pen = new OffscreenCanvas(image.width, image.height).getContext('2d')!
  pen.drawImage(image, 0, 0)
  return lines.map(({ left, top, width, height }) => {
    // The rectangles are in CSS pixels and are used unchanged, so the picture must have one pixel
    // for each of them.
    const { data } = pen.getImageData(left, top, width, height / 2)
    // Each pixel has four bytes, and remainder 1 picks green. If the lowest green value is 40, the
    // ink is 215; a blank white line gives 0.
    return 255 - Math.min(...data.filter((_, place) => place % 4 === 1))
  })
}

test('WebKit shows both lines of the coach’s main advice', async ({ phone, page, baseURL }) => {
  await phone.open(`${baseURL}/kit#coach`)
  const wrapAdvice = () => {
    const advice = [...document.querySelectorAll('main p span')]
      .filter(({ textContent }) => textContent?.includes('最后一组再放开跑'))
      .at(-1)!
    // The narrow paragraph forces a second line. Scrolling comes before measuring, because the
    // rectangles are relative to the viewport, as the picture is.
    advice.closest('p')!.style.width = '12em'
    advice.scrollIntoView({ block: 'center' })
    return [...advice.getClientRects()].map((line) => line.toJSON())
  }
  await expect(async () => {
    const lines = await phone.run(wrapAdvice)
    expect(lines).toHaveLength(2)
    const ink = await page.evaluate(inkIn, { picture: await phone.picture(), lines })
    // The fainter line decides: its darkest pixel needs a green value below 105.
    expect(Math.min(...ink)).toBeGreaterThan(150)
  }).toPass()
})

test('in WebKit, a half-written question to the coach in a team’s chat is still one after a reload, and its photo is there, too', async ({
  phone,
  baseURL,
}) => {
  await signIn(phone, baseURL!)
  await phone.open(`${baseURL}/#/groups/501/discussion`)
  await phone.press('更多功能')
  await phone.press('问Orv教练')
  await phone.write('输入消息', '这双鞋行吗')
  await phone.run(async () => {
    const picture = await (await fetch('/icons/strivon-512.png')).blob()
    const chosen = new DataTransfer()
    chosen.items.add(new File([picture], '鞋.png', { type: 'image/png' }))
    const input = document.querySelector<HTMLInputElement>('input[aria-label="图片和视频"]')!
    input.files = chosen.files
    // Setting `files` from a script fires no event, so the app has to be told.
    input.dispatchEvent(new Event('change'))
  })
  const composer = () => {
    const form = document.querySelector('[data-composer]')
    // The width is 0 until the image has loaded, so 512 proves that its bytes are there, not just
    // its element.
    const width = form?.querySelector<HTMLImageElement>('img[alt=""][src^="blob:"]')?.naturalWidth
    return [form?.querySelector('textarea')?.value, form?.textContent?.includes('问Orv教练：'), width]
  }
  const written = ['这双鞋行吗', true, 512]
  await expect.poll(() => phone.run(composer)).toEqual(written)
  // Until the photo is stored, the browser asks before it closes the page.
  const mayClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  // `dispatchEvent` returns false while a listener cancels the event, so true means that nothing
  // holds the page back and the reload can follow.
  await expect.poll(() => phone.run(mayClose)).toBe(true)
  await phone.run(() => location.reload())
  // A call can fail while the page reloads; null then lets the polling go on.
  await expect.poll(() => phone.run(composer).catch(() => null)).toEqual(written)
})

test('WebKit, which iPhones use, shows a run’s figures, copies a link that takes a moment to create, and saves a complete poster', async ({
  phone,
  page,
  baseURL,
}, { outputDir }) => {
  await signIn(phone, baseURL!)
  await phone.run(async () => {
    // The app shows no prompts while somebody scrolls, and the coach answers at once.
    setInterval(() => dispatchEvent(new Event('wheel')), 1000)
    await fetch('/api/sample/coach', { method: 'POST', body: '{ "pace": 0, "mayRead": true }' })
  })

  await phone.press('Orv教练')
  await phone.write('问Orv教练', '间歇配速定得对吗')
  await phone.press('发送消息')
  await phone.press('会话操作')
  await phone.press('复制分享链接')
  const [CONTROL, RELEASED] = ['\uE009', '\uE000']
  await expect
    .poll(async () => {
      // Pasting into the text box reveals what the clipboard holds. Each attempt pastes again,
      // because the link may arrive late.
      await phone.write('问Orv教练', `${CONTROL}v${RELEASED}`)
      return phone.run(() => document.querySelector('textarea')!.value)
    })
    .toContain(`${baseURL}/s/`)

  const run = await phone.run(earlierRunWithRoute, dayAgo(14), dayAgo(0))
  await phone.open(`${baseURL}/#/records/activity/${run}`)
  // “距离 10.2 公里 ” matches at the start; the last space requires another visible text after it.
  await expect.poll(() => phone.run(inSight, '[data-block="summary"]')).toMatch(/^距离 [\d.]+ 公里 /)

  await phone.press('更多操作')
  await phone.press('分享')
  await phone.press('松绿封面')
  // On a tablet a dialog is as high as its content.
  await phone.resize(1100, 900)
  const heightOfDialog = () => document.querySelector('[role="dialog"]')!.clientHeight
  await expect.poll(() => phone.run(heightOfDialog)).toBeGreaterThan(400)
  await phone.press('保存图片')
  await expect(async () => {
    const name = (await readdir(outputDir)).find((file) => /^strivon-run-\d+\.png$/.test(file))
    // Until the file exists, `name` is undefined and `join` throws, which makes `toPass` try
    // again.
    const poster = join(outputDir, name!)
    expect(await readQrCode(page, poster)).toContain(baseURL)
  }).toPass()
})
