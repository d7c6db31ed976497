/*
 * Follows training files from the moment they are picked to the stored run, above all where the
 * way is interrupted: by a lost network, a reload, an expired sign-in or a sign-out. The files are
 * made up in memory and dated about eleven years back, so that they don't mix with the sample
 * person's own training. The sample service can be told to delay or refuse jobs, which holds an
 * import at a chosen point while the test leaves the page. The result is then read from the panel,
 * from a notice or from the service itself.
 */
import type { Page } from '@playwright/test'
import { fitFile, zipFile } from './support/activity-files.ts'
import { accessibilityFaultsOn, dayAgo, expect, openAppAs, test, trainingOf } from './support/journey.ts'

/**
 * The returned locator isn't tied to the panel that was just opened. After a reload it finds the
 * new one, once the panel has been opened again.
 */
async function openPanel(page: Page) {
  await page.getByRole('button', { name: 'menu', exact: true }).click()
  await page.getByRole('menuitem', { name: '运动录入' }).click()
  return page.getByRole('dialog', { name: '运动录入' })
}

/**
 * Half past six in China, whatever zone the test runs in. A different number of days gives a run
 * on a different day, so files meant to be separate runs don't collide.
 */
const morning = (daysAgo: number) => new Date(`${dayAgo(daysAgo)}T06:30:00+08:00`)

test('a runner imports a run from a file, and opens it', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  const panel = await openPanel(page)
  const buffer = Buffer.from(fitFile({ start: morning(4000), km: 8 }))
  await panel
    .getByLabel('选择文件')
    .setInputFiles({ name: 'lake.fit', mimeType: 'application/octet-stream', buffer })
  // Picking an unsupported file afterwards takes nothing from the list.
  const slip = { name: 'lake.gpx', mimeType: 'application/gpx+xml', buffer: Buffer.from('<gpx/>') }
  await panel.getByLabel('选择文件').setInputFiles(slip)
  await expect(panel.getByText('lake.gpx 不支持')).toBeVisible()
  // The name is changed while the file is still waiting in the list, so the imported run has to
  // carry it and not the file's name.
  await panel.getByRole('button', { name: '编辑 lake.fit' }).click()
  await panel.getByLabel('训练名称').fill('绕湖一圈')
  await panel.getByRole('button', { name: '上传 1 个文件' }).click()
  await expect(panel.locator('[data-landed]')).toContainText('1')
  await panel.getByRole('button', { name: /绕湖一圈/ }).click()
  await expect(page.getByRole('heading', { level: 1 })).toContainText('绕湖一圈')
  // The distance was never typed in; it has to come from the 8 km inside the file.
  await expect(page.getByText('8.00').first()).toBeVisible()
})

test('a run that is uploaded without a network is imported once the network is back', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const panel = await openPanel(page)
  const buffer = Buffer.from(fitFile({ start: morning(4000), km: 8 }))
  await panel
    .getByLabel('选择文件')
    .setInputFiles({ name: 'lake.fit', mimeType: 'application/octet-stream', buffer })
  await context.setOffline(true)
  await panel.getByRole('button', { name: '上传 1 个文件' }).click()
  await expect(panel.getByRole('alert')).toHaveText('暂时连不上，恢复后会自动上传')
  // The upload must carry on without the panel, so it is closed before the network returns.
  await panel.getByRole('button', { name: '关闭' }).click()
  await context.setOffline(false)
  await expect(page.locator('[data-sonner-toast]').filter({ hasText: '导入完成' })).toBeVisible()
  // The service is asked for the day and its two neighbours, 4001 to 3999 days ago. Exactly one
  // run shows that the upload arrived, and that trying again didn't import it twice.
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(4001), dayAgo(3999))
  expect(trainResults).toHaveLength(1)
})

test('an export that was picked without a network is imported at the next start, with its health records', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const panel = await openPanel(page)
  // The two empty records in the sleep file stand for two nights, which the panel has to count at
  // the end.
  const buffer = zipFile({
    'lake.fit': fitFile({ start: morning(4000) }),
    '2016_sleepData.json': Buffer.from('[{}, {}]'),
  })
  await panel
    .getByLabel('选择文件')
    .setInputFiles({ name: 'export.zip', mimeType: 'application/zip', buffer })
  await context.setOffline(true)
  await panel.getByRole('button', { name: '上传 1 个文件' }).tap()
  await expect(panel.getByRole('alert')).toHaveText('暂时连不上，恢复后会自动上传')
  // Leaves the app while it's still offline. When the network returns, no page is there to notice,
  // so the next start has to go by what was kept on the device.
  await page.goto('about:blank')
  await context.setOffline(false)

  await page.goto('/#/records')
  await expect(page.locator('[data-sonner-toast]').filter({ hasText: '导入完成' })).toBeVisible()
  await openPanel(page)
  await expect(panel.getByText('健康数据已写入：睡眠 2 晚')).toBeVisible()
})

/** Delays all answers about the progress of jobs, so that the page is left before it knows the result. */
const holdBackJobs = (page: Page) =>
  page.request.post('/api/sample/delay', { data: { path: '/jobs/*', ms: 60_000 } })
const releaseJobs = (page: Page) => page.request.post('/api/sample/behave')

const signOut = async (page: Page) => {
  // Scrolling up brings back the header.
  await page.mouse.wheel(0, -400)
  await page.getByRole('button', { name: 'menu', exact: true }).click()
  await page.getByRole('menuitem', { name: '退出登录' }).click()
}

/**
 * Ways to leave the page in the middle of an import. The key completes the test's title. Each way
 * also has to end the delay of the jobs, at the moment that suits it, or the result would come too
 * late.
 */
const ways: Record<string, (page: Page) => Promise<unknown>> = {
  async 'a reload'(page) {
    await releaseJobs(page)
    await page.reload()
  },
  async 'an expired sign-in'(page) {
    await page.request.post('/api/sample/expire-sessions', { data: { person: 'runner' } })
    await page.reload()
    await expect(page.getByLabel('密码', { exact: true })).toBeVisible()
    await openAppAs(page, 'runner')
    // Only now, because the notice with the result soon disappears.
    await releaseJobs(page)
  },
}
for (const [name, leave] of Object.entries(ways)) {
  test(`the import of an archive continues after ${name}`, async ({ page }) => {
    // Triples the time limit, as twelve files are handled across two visits.
    test.slow()
    await openAppAs(page, 'runner', '/#/records')
    const { trainResults } = await trainingOf(page, 'runner', dayAgo(30), dayAgo(1))
    // A run that the service already has. A file with the same start and distance must be
    // recognised as a duplicate.
    const known = trainResults.find(({ trainResult }) => trainResult.activityType === 'RUN')!
    // Each file stands for one outcome: a duplicate, a file cut off after 3000 bytes that can't be
    // read, and a text that is no training file. Ten proper runs follow, so 1 + 1 + 10 = 12 files
    // are taken from the archive.
    const files: Record<string, Uint8Array> = {
      'old/known.fit': fitFile({ start: new Date(known.trainResult.date), km: known.summary!.distance! }),
      'old/damaged.fit': fitFile({ start: morning(4000) }).subarray(0, 3000),
      'old/notes.txt': new Uint8Array(9),
    }
    for (let day = 0; day < 10; day++) files[`old/run${day}.fit`] = fitFile({ start: morning(4100 + day) })

    // The page is left when the first job is accepted and the next one has to wait.
    const panel = await openPanel(page)
    await panel
      .getByLabel('选择文件')
      .setInputFiles({ name: 'export.zip', mimeType: 'application/zip', buffer: zipFile(files) })
    await expect(panel.getByText('已从 1 个压缩包中取出 12 个训练文件')).toBeVisible()
    let jobs = 0
    // The first job goes through to the service, and later ones are told that the queue is full.
    // The refusal comes as a code inside an ordinary answer, whose HTTP status is 200.
    await page.route('**/api/statistic/train/import/jobs', async (route) => {
      jobs += 1
      if (jobs === 1) return route.continue()
      return route.fulfill({ json: { code: 400, msg: 'train-import-queue-full', data: null } })
    })
    await holdBackJobs(page)
    await panel.getByRole('button', { name: '上传 12 个文件' }).click()
    await expect(panel.getByText('排队等待中')).toBeVisible()
    await panel.getByRole('button', { name: '关闭' }).click()
    // From here on the jobs that were put off can reach the service. The route would outlast a
    // reload, and the rest of the archive would never be accepted.
    await page.unroute('**/api/statistic/train/import/jobs')
    await leave(page)

    // Of the twelve files, the duplicate and the damaged one don't count as successes, which
    // leaves ten.
    await expect(page.locator('[data-sonner-toast]').filter({ hasText: '导入完成：10 条成功' })).toBeVisible()
    await openPanel(page)
    await expect(panel.locator('[data-landed]')).toContainText('10')
    await expect(panel.locator('[data-result="success"]')).toHaveCount(10)
    await expect(panel.locator('[data-result="duplicate"]')).toContainText('known.fit')
    await expect(panel.locator('[data-result="failed"]')).toContainText('文件无法解析')
    // The ten runs lie 4100 to 4109 days back, well inside this range. Ten results from the
    // service mean that none was lost, and none sent twice when the import went on.
    const { trainResults: landed } = await trainingOf(page, 'runner', dayAgo(4200), dayAgo(4050))
    expect(landed).toHaveLength(10)
  })
}

/**
 * Counts the files in the browser's own database, which tells more than the panel: a file could
 * vanish from the list and still be on the device.
 */
const filesKept = (page: Page) =>
  page.evaluate(async () => {
    const answerOf = <T>(asked: IDBRequest<T>) =>
      new Promise<T>((resolve) => asked.addEventListener('success', () => resolve(asked.result)))
    // Opened without a version, the database is taken as it is. The app must have created it
    // before, as the next line needs its store.
    const database = await answerOf(indexedDB.open('strivon-import'))
    return answerOf(database.transaction('files').objectStore('files').count())
  })

test('a runner who signs out is asked about files that aren’t uploaded yet, and signing out anyway removes them from the device', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const panel = await openPanel(page)
  const files = [4000, 4001].map((day) => ({
    name: `${day}.fit`,
    mimeType: 'application/octet-stream',
    buffer: Buffer.from(fitFile({ start: morning(day) })),
  }))
  await panel.getByLabel('选择文件').setInputFiles(files)
  // Here the service itself refuses the jobs, so both files remain on the device and the sign-out
  // has something to ask about.
  const full = { path: '/statistic/train/import/jobs', msg: 'train-import-queue-full' }
  await page.request.post('/api/sample/refuse', { data: full })
  await panel.getByRole('button', { name: '上传 2 个文件' }).click()
  await expect(panel.getByText('排队等待中')).toBeVisible()
  await panel.getByRole('button', { name: '关闭' }).click()

  const question = page.getByRole('alertdialog', { name: '还有记录没上传，仍要退出？' })
  await signOut(page)
  await question.getByRole('button', { name: '先不退出' }).click()
  // Deciding to stay must not cost a file.
  expect(await filesKept(page)).toBe(2)
  await signOut(page)
  await question.getByRole('button', { name: '退出并清除' }).click()
  await expect(page.getByRole('button', { name: 'menu', exact: true })).toBeHidden()
  // Polled, because the files may still be on their way out when the menu has already gone.
  await expect.poll(() => filesKept(page)).toBe(0)
})

const fitFiles = (files: Record<string, Uint8Array>) =>
  Object.entries(files).map(([name, content]) => ({
    name,
    mimeType: 'application/octet-stream',
    buffer: Buffer.from(content),
  }))

test('a runner who signs out during an import learns at the next sign-in which file failed', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const panel = await openPanel(page)
  const run = fitFile({ start: morning(4000) })
  // The damaged file is the beginning of the good one. Both go up together, so the notice has to
  // name the one that failed.
  const files = { 'lake.fit': run, 'damaged.fit': run.subarray(0, 3000) }
  await panel.getByLabel('选择文件').setInputFiles(fitFiles(files))
  // Set before the upload, so that the runner signs out while the results are still unknown. The
  // files have been handed over by then, and the sign-out goes through without a question.
  await holdBackJobs(page)
  await panel.getByRole('button', { name: '上传 2 个文件' }).click()
  await expect(panel.getByRole('heading', { name: '导入中' })).toBeVisible()
  await panel.getByRole('button', { name: '关闭' }).click()
  await signOut(page)
  await expect(page.getByLabel('密码', { exact: true })).toBeVisible()

  // The delay ends before the sign-in, so that the app can learn the result soon after it starts.
  await releaseJobs(page)
  await openAppAs(page, 'runner')
  await expect(page.locator('[data-sonner-toast]').filter({ hasText: 'damaged.fit' })).toBeVisible()
})

test('a sign-out doesn’t ask about files that were removed from the list while offline', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const panel = await openPanel(page)
  await panel
    .getByLabel('选择文件')
    .setInputFiles(fitFiles({ 'lake.fit': fitFile({ start: morning(4000) }) }))
  await context.setOffline(true)
  await panel.getByRole('button', { name: '上传 1 个文件' }).click()
  await expect(panel.getByRole('alert')).toBeVisible()
  await panel.getByRole('button', { name: '删除 lake.fit' }).click()
  // With its last file gone, nothing waits for the network, and the notice about it must go too.
  await expect(panel.getByRole('alert')).toBeHidden()
  await panel.getByRole('button', { name: '关闭' }).click()
  // The network is still off here. The sign-out must reach the form all the same, and a question
  // about files would stand in its way.
  await signOut(page)
  await expect(page.getByLabel('密码', { exact: true })).toBeVisible()
})

test('a runner enters a run by hand, with a photo', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  const panel = await openPanel(page)
  await panel.getByRole('tab', { name: '手动录入' }).click()
  // Each figure opens a picker whose preset value is simply confirmed. The names are matched by
  // their beginning, because more text may follow.
  for (const figure of [/^距离/, /^时长/]) {
    await panel.getByRole('button', { name: figure }).click()
    await page.getByRole('button', { name: '确定' }).click()
  }
  // The pace is worked out from the two figures: time divided by distance, as 30 minutes for 5 km
  // would give 6'00".
  await expect(panel.getByText('6\'00"')).toBeVisible()
  await panel.getByLabel('标题').fill('跑步机上')
  // A picture of the page itself serves as the photo, which saves keeping an image file for the
  // test.
  const photo = await page.screenshot()
  await panel
    .getByLabel('证明照片')
    .setInputFiles({ name: 'display.png', mimeType: 'image/png', buffer: photo })
  await panel.getByRole('button', { name: '创建并上传照片' }).click()
  await expect(panel).toBeHidden()
  await page.getByRole('button', { name: '去看看' }).click()
  await expect(page.getByRole('heading', { level: 1 })).toContainText('跑步机上')
  await expect(page.getByRole('img', { name: /display/ }).first()).toBeVisible()
})

for (const colorScheme of ['light', 'dark'] as const) {
  test(`the import has no accessibility problems in the ${colorScheme} theme`, async ({ page }) => {
    // Without animations, the check doesn't catch elements halfway through a transition, when
    // their colours are not the final ones.
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await openAppAs(page, 'runner', '/#/records')
    const panel = await openPanel(page)
    // One file can be imported and one isn't supported, so the list shows both states while the
    // button counts 1 file.
    await panel.getByLabel('选择文件').setInputFiles([
      { name: 'laps.csv', mimeType: 'text/csv', buffer: Buffer.from('Laps,Time,Distance\n1,5:00,1.0\n') },
      { name: 'route.gpx', mimeType: 'application/xml', buffer: Buffer.from('<gpx/>') },
    ])
    await panel.getByRole('button', { name: '跑步' }).click()
    expect(await accessibilityFaultsOn(page)).toEqual([])
    // The table of laps holds no date, so the first press leads to a question for the day. The
    // second press, after the date is filled in, sends the file.
    await panel.getByRole('button', { name: '上传 1 个文件' }).click()
    await panel.getByLabel('为 laps.csv 选择训练日期').fill(dayAgo(4000))
    await panel.getByRole('button', { name: '上传 1 个文件' }).click()
    await expect(panel.locator('[data-result="success"]')).toContainText('laps.csv')
    expect(await accessibilityFaultsOn(page)).toEqual([])
    await panel.getByRole('tab', { name: '手动录入' }).click()
    // The third state to be checked, after the filled list and the result: the form for entering a
    // run by hand.
    expect(await accessibilityFaultsOn(page)).toEqual([])
  })
}
