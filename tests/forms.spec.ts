/*
 * Checks what forms do with unsaved text, slow saves and lost answers. Two tables describe the
 * forms: those in FORMS open by themselves after a reload and ask before text is discarded, while
 * those in WAITING ask nothing and bring the text back when the runner returns. Loops run the
 * shared tests over both, and later tests borrow single forms from FORMS by their position. The
 * rest holds requests back or cuts off their answers, then counts what was stored, since nothing
 * may be lost or recorded twice.
 */
import type { Locator, Page } from '@playwright/test'
import {
  callAs,
  dayAgo,
  expect,
  holdBack,
  openAppAs,
  pageElsewhere,
  test,
  trainingOf,
} from './support/journey.ts'

/** What forms have in common, whichever room they belong to */

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })

async function add(page: Page, what: string) {
  await page.getByRole('button', { name: '录入', exact: true }).click()
  await page.getByRole('menuitem', { name: what }).click()
}
async function fromMenu(page: Page, what: string) {
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: what }).click()
}

/**
 * `open` goes from `address` to the form, `field` finds one input in it, and `text` must be a
 * value which that input accepts and shows unchanged. `what` only completes the title of the test.
 */
interface FormCase {
  what: string
  address: string
  open: (page: Page) => Promise<unknown>
  field: (page: Page) => Locator
  text: string
}
/**
 * The order matters: tests below take the session as the first entry, the profile as the third,
 * the run as `FORMS[3]` and the injury as the last one. A new entry must not shift them.
 */
const FORMS: FormCase[] = [
  {
    what: 'a session',
    address: '/#/records',
    open: (page) => add(page, '添加计划'),
    field: (page) => dialog(page, '安排训练').getByLabel('名称', { exact: true }),
    text: '河边慢跑',
  },
  {
    what: 'a race',
    address: '/#/records',
    open: (page) => add(page, '添加比赛'),
    field: (page) => dialog(page, '添加比赛').getByLabel('比赛名称'),
    text: '江城马拉松',
  },
  {
    what: 'the profile',
    address: '/',
    // The resting heart rate is in a section of its own, which has to be opened first.
    async open(page) {
      await fromMenu(page, '训练档案')
      await page.getByRole('button', { name: /^心率/ }).click()
    },
    field: (page) => dialog(page, '训练档案').getByRole('textbox', { name: '静息心率' }),
    text: '47',
  },
  {
    what: 'a run entered by hand',
    address: '/',
    async open(page) {
      await fromMenu(page, '运动录入')
      await page.getByRole('tab', { name: '手动录入' }).click()
    },
    field: (page) => dialog(page, '运动录入').getByLabel('标题'),
    text: '跑步机',
  },
  {
    what: 'an injury',
    address: '/',
    // Choosing a body part is what opens the form for a new injury.
    async open(page) {
      await page.getByRole('tab', { name: '身体' }).click()
      await page.getByRole('button', { name: '伤病管理' }).click()
      await dialog(page, '我的伤病').getByRole('button', { name: '左小腿', exact: true }).click()
    },
    field: (page) => dialog(page, '我的伤病').getByLabel('痛感描述'),
    text: '提速发紧',
  },
]

for (const { what, address, open, field, text } of FORMS) {
  test(`the form for ${what} keeps what was typed across a reload and an expired sign-in, and asks before discarding it`, async ({
    page,
  }) => {
    await openAppAs(page, 'runner', address)
    await open(page)
    await field(page).fill(text)
    await page.reload()
    // Nothing was pressed after the reload: the app has to open the form again by itself.
    await expect(field(page)).toHaveValue(text)

    // Ends the session on the service only. The page learns of it at the next reload, while the
    // text stays in the browser.
    await page.request.post('/api/sample/expire-sessions', { data: { person: 'runner' } })
    await page.reload()
    await page.getByRole('textbox', { name: /用户名/ }).fill('runner')
    await page.getByLabel('密码', { exact: true }).fill('strivon-sample')
    await page.getByRole('checkbox').check()
    await page.getByRole('button', { name: '登录', exact: true }).click()
    // After signing in again the same form must be back, with the text that was typed before.
    await expect(field(page)).toHaveValue(text)

    // Back and Escape ask first.
    await page.goBack()
    const question = page.getByRole('alertdialog', { name: '放弃这次修改？' })
    await question.getByRole('button', { name: '继续编辑' }).click()
    await expect(question).toBeHidden()
    await expect(field(page)).toHaveValue(text)
    // The second way out. This time the runner confirms, so the text must be gone for good.
    await page.keyboard.press('Escape')
    await question.getByRole('button', { name: '放弃' }).click()
    await expect(field(page)).toBeHidden()
    await page.reload()
    // Waits for the view to be drawn. On a page that is still blank, the check that the field is
    // hidden would pass too early.
    await expect(page.getByRole('tablist').first()).toBeVisible()
    await expect(field(page)).toBeHidden()
  })
}

test('a form that is open in one tab doesn’t open in a second one, so that nothing is recorded twice', async ({
  page,
  context,
}) => {
  const { open, field, text } = FORMS.at(-1)!
  await openAppAs(page, 'runner')
  await open(page)
  await field(page).fill(text)
  // Shows that the text is stored and would open the form again in this tab, so its absence in the
  // second one means something.
  await page.reload()
  await expect(field(page)).toHaveValue(text)
  const second = await context.newPage()
  await second.goto('/')
  await second.getByRole('tab', { name: '身体' }).click()
  // The second tab has finished drawing once this button is there. Only then does a hidden field
  // count.
  await expect(second.getByRole('button', { name: '伤病管理' })).toBeVisible()
  await expect(field(second)).toBeHidden()
  await second.close()
})

/**
 * Sets up the coach and the conversation before the view is opened, so that it loads with the
 * question already asked.
 */
const talk = async (page: Page, question: string) => {
  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await page.request.post('/api/sample/coach-conversation', { data: { questions: [question] } })
  await page.goto('/#/ai')
}
/**
 * The report is the latest message, hence the last article.
 */
const reported = (page: Page) => page.getByRole('article').last()
const openSession = (page: Page) => page.getByRole('button', { name: /^展开/ }).first().click()
const showText = (page: Page) =>
  dialog(page, '分享 / 导出日历').getByRole('button', { name: '文字', exact: true }).click()
/**
 * Leaving these fields asks nothing: what was typed is there again when the runner comes back. `reopen` replaces `open`
 * after a reload, if something else has to be pressed then.
 */
const WAITING: (FormCase & Partial<Record<'reopen', FormCase['open']>>)[] = [
  {
    what: 'a typed answer to the coach’s question',
    address: '/',
    // Runs both before and after the reload, so each step first looks at the current state. The
    // conversation is set up only if the address isn't that of the coach yet, and the button is
    // pressed only if it isn't pressed already.
    async open(page) {
      const other = page
        .getByRole('region', { name: '教练提问' })
        .getByRole('button', { name: '其他，写一下' })
      if (!page.url().includes('#/ai')) await talk(page, '帮我排一周')
      if ((await other.getAttribute('aria-pressed')) !== 'true') await other.click()
    },
    field: (page) => page.getByRole('textbox', { name: /：其他$/ }),
    text: '椭圆机',
  },
  {
    what: 'a correction to a run that the runner told the coach about',
    address: '/',
    // After the reload the address is still the coach's, so the conversation isn't created a
    // second time. Only the edit button is pressed again.
    async open(page) {
      if (!page.url().includes('#/ai')) await talk(page, '补记：昨天慢跑 8 公里')
      await reported(page).getByRole('button', { name: '编辑', exact: true }).click()
    },
    field: (page) => reported(page).getByLabel('用时'),
    text: '44:18',
  },
  {
    what: 'what the coach should change in the week',
    address: '/#/plan',
    async open(page) {
      await page.getByRole('button', { name: '微调', exact: true }).click()
      await page.getByText('让 Orv 教练调').click()
    },
    field: (page) => page.getByLabel('输入调整要求'),
    text: '周三出差，换到周四',
  },
  {
    what: 'a comment on a team’s session',
    address: '/#/groups/501/week',
    async open(page) {
      await openSession(page)
      // The label depends on whether the runner has already left a comment on this session.
      await page.getByRole('button', { name: /^(留一句|改我的)$/ }).click()
    },
    // Expanding the session is enough after a reload: the field with the unsent comment is there
    // without pressing the button again.
    reopen: (page) => openSession(page),
    field: (page) => page.getByRole('textbox', { name: '山屋留言' }),
    text: '南门在修，从东门进',
  },
  {
    what: 'the name of a privacy zone',
    address: '/#/segments',
    async open(page) {
      await page.getByRole('button', { name: /与隐私：/ }).click()
      await page.getByRole('button', { name: /^(添加|设置)隐私区$/ }).click()
    },
    // The reload leaves the surrounding list open, so only the button for the zone itself is
    // pressed.
    reopen: (page) => page.getByRole('button', { name: /^(添加|设置)隐私区$/ }).click(),
    field: (page) => page.getByLabel('隐私区的名字'),
    text: '爸妈家',
  },
  {
    what: 'a text to export',
    address: '/#/calendar',
    async open(page) {
      await page.getByRole('button', { name: '更多操作' }).click()
      await page.getByRole('menuitem', { name: '分享 / 导出日历' }).click()
      await showText(page)
    },
    // The dialog comes back by itself, but the choice of plain text has to be made again.
    reopen: (page) => showText(page),
    field: (page) => page.getByLabel('训练文字（可编辑）'),
    text: '这个月跑得不错',
  },
]

// Without a `reopen` of its own, a case repeats `open` after the reload.
for (const { what, address, open, reopen = open, field, text } of WAITING) {
  test(`unsaved text is there again after a reload, and the app asks nothing about it: ${what}`, async ({
    page,
  }) => {
    await openAppAs(page, 'runner', address)
    await open(page)
    await field(page).fill(text)
    await page.reload()
    // A dialog that opens again hides it from the roles.
    await expect(page.getByRole('main', { includeHidden: true })).not.toBeEmpty()
    await reopen(page)
    await expect(field(page)).toHaveValue(text)
    // The text came back silently, and nothing asked whether to keep or discard it.
    await expect(page.getByRole('alertdialog')).toBeHidden()
  })
}

test('a runner who adapts a session to the actual run finds the changes again after a reload, and is asked before cancelling them', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  // Takes a run that hasn't been matched with a planned session yet. The sample must contain at
  // least one.
  const [{ activityId }] = (await callAs(page, 'runner', 'GET', '/statistic/train/plan-match/pending')).data
  await page.goto(`/#/records/activity/${activityId}`)
  const name = page.getByLabel('课名')
  await page.getByRole('button', { name: '临时改课' }).click()
  await name.fill('改成了慢跑')
  await page.reload()
  // This form doesn't open by itself after a reload. The runner opens it again and finds the text
  // in it.
  await page.getByRole('button', { name: '临时改课' }).click()
  await expect(name).toHaveValue('改成了慢跑')
  await page.getByRole('button', { name: '取消' }).last().click()
  await expect(page.getByRole('alertdialog', { name: '放弃这次修改？' })).toBeVisible()
})

/**
 * Must be called before the press that causes the request, or a quick answer could arrive before
 * anyone listens.
 */
const answered = (page: Page, method: string) =>
  page.waitForResponse((answer) => answer.request().method() === method && answer.url().includes('/api/'))

test('Back during a slow save neither leaves the view nor stops the save', async ({ page }) => {
  await openAppAs(page, 'newcomer', '/#/records')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  const [session] = FORMS
  await session!.open(page)
  await session!.field(page).fill('河边慢跑')
  await dialog(page, '安排训练').getByRole('button', { name: '30 分', exact: true }).click()
  // Stops the request on its way: `begun` resolves once it has been sent, and `goOn` lets it
  // continue. This makes a slow save that doesn't depend on timing.
  const save = await holdBack(page, '**/api/schedule/trainset*')
  const saved = answered(page, 'POST')
  await dialog(page, '安排训练').getByRole('button', { name: '安排训练' }).click()
  // Goes back only while the save is really under way. An earlier Back would meet a form with
  // unsaved text instead.
  await save.begun
  await page.goBack()
  save.goOn()
  await saved
  await expect(dialog(page, '安排训练')).toBeHidden()
  // Back has left the runner on the same view, and the session is there exactly once.
  await expect(page).toHaveURL(/#\/records/)
  await expect(page.locator('[data-today]').getByRole('button', { name: /河边慢跑/ })).toHaveCount(1)
})

test('nothing can be changed while an injury is being saved, and the form for the next one is empty', async ({
  page,
}) => {
  const injury = FORMS.at(-1)!
  await openAppAs(page, 'runner', injury.address)
  await injury.open(page)
  const field = injury.field(page)
  await field.fill(injury.text)
  // The position is noted while the field can still be used, for the tap by coordinates below.
  const { x, y } = (await field.boundingBox())!
  const store = await holdBack(page, '**/api/injuries')
  await dialog(page, '我的伤病').getByRole('button', { name: '保存' }).tap()
  // A tap on the field itself would wait until it is enabled, and so until the save is over. A tap
  // at its position goes through at once, as a finger would.
  await page.touchscreen.tap(x + 20, y + 10)
  await page.keyboard.type('，还有膝盖')
  // Neither the tap nor the typing has changed the text, which is therefore the same as what is
  // being saved.
  await expect(field).toHaveValue(injury.text)
  store.goOn()
  await expect(field).toBeHidden()
  await page.getByRole('button', { name: '返回' }).tap()
  await dialog(page, '我的伤病').getByRole('button', { name: '右小腿', exact: true }).tap()
  // Opens the form for another body part: the text of the stored injury must not turn up here.
  await expect(field).toHaveValue('')
})

test('a run entered by hand is stored once, and its form can be closed while a photo is still being uploaded', async ({
  page,
}) => {
  const entry = FORMS[3]!
  const form = dialog(page, '运动录入')
  await openAppAs(page, 'runner', entry.address)
  await entry.open(page)
  await entry.field(page).fill(entry.text)
  // A screenshot serves as the photo, so no picture has to be kept for the test.
  const photo = { name: 'bib.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await form.getByLabel('证明照片').setInputFiles(photo)
  // Holds only the upload of the photo. The run itself is sent before it and isn't slowed down.
  const store = await holdBack(page, '**/proofs')
  await form.getByRole('button', { name: '创建并上传照片' }).tap()
  await store.begun
  await expect(form.getByRole('button', { name: '创建中...' })).toBeDisabled()
  await form.getByRole('button', { name: '关闭' }).tap()
  await expect(form).toBeHidden()

  await entry.open(page)
  // The first run is already stored, so its text must not come back as a draft.
  await expect(entry.field(page)).toHaveValue('')
  await entry.field(page).fill('第二次')
  store.goOn()
  await expect(page.getByText('训练已保存')).toBeVisible()
  // The end of the first upload must not clear or close the form that is being filled in now.
  await expect(entry.field(page)).toHaveValue('第二次')
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(0), dayAgo(0))
  expect(trainResults.filter(({ trainResult }) => trainResult.name === entry.text)).toHaveLength(1)
})

test('if the answer to saving a session is lost, the app looks for the session; if that fails, too, it asks before saving again', async ({
  page,
}) => {
  await openAppAs(page, 'newcomer', '/#/records')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  const [session] = FORMS
  const plan = dialog(page, '安排训练')
  // The service still stores what it receives, but its answer doesn't reach the page.
  const loseAnswer = (path: string, method: string) =>
    page.request.post('/api/sample/cut', { data: { path, method } })
  const behave = () => page.request.post('/api/sample/behave')
  const save = () => plan.getByRole('button', { name: '安排训练' }).click()
  const onToday = (name: string) => page.locator('[data-today]').getByRole('button', { name })
  async function write(name: string) {
    await session!.open(page)
    await session!.field(page).fill(name)
    await plan.getByRole('button', { name: '30 分', exact: true }).click()
  }

  // First case: the answer to saving is lost, but the app can still query the sessions. It finds
  // the new one there and closes the form as if the answer had come.
  await write('河边慢跑')
  await loseAnswer('/schedule/trainset', 'POST')
  await save()
  await expect(plan).toBeHidden()
  await expect(onToday('河边慢跑')).toHaveCount(1)

  await write('林间慢跑')
  // Now the query is cut as well, while saving is still cut from the step before. The app can't
  // tell whether the session was stored and has to say so.
  await loseAnswer('/schedule/query', 'GET')
  await save()
  await expect(plan.getByRole('alert')).toBeInViewport()
  await behave()
  await page.reload()
  // The reload brings the form back. The name is changed, so the next save is recognisably a
  // different session from the one that may be stored.
  await session!.field(page).fill('江边慢跑')
  await save()
  const question = page.getByRole('alertdialog', { name: '再存一条？' })
  // Declining keeps the form and its text, and nothing is sent: the count for today stays at zero.
  await question.getByRole('button', { name: '先不存' }).click()
  await expect(session!.field(page)).toHaveValue('江边慢跑')
  await expect(onToday('江边慢跑')).toHaveCount(0)
  await save()
  await question.getByRole('button', { name: '再存一条' }).click()
  await expect(plan).toBeHidden()
  // Even the session whose save seemed to fail was stored, and exactly once.
  for (const name of ['河边慢跑', '林间慢跑', '江边慢跑']) await expect(onToday(name)).toHaveCount(1)
})

test('a sign-up that is sent again after a lost answer and a reload is posted only once', async ({
  page,
}) => {
  await openAppAs(page, 'captain', '/#/groups/501/discussion')
  const form = dialog(page, '发起活动报名')
  const ask = async () => {
    await page.getByRole('button', { name: '更多功能' }).click()
    await page.getByRole('button', { name: '活动报名' }).click()
  }
  const send = () => form.getByRole('button', { name: '发到群里' }).click()
  await ask()
  await form.getByLabel('标题').fill('新桥来回')
  const path = '/team/501/discussion/messages'
  // Loses the answer to the first attempt only, so the message is posted although the app can't
  // know it.
  await page.request.post('/api/sample/cut', { data: { path, method: 'POST', times: 1 } })
  // Also blocks reading the discussion, so the app can't find the message and leaves the runner
  // with an unsent form.
  await page.request.post('/api/sample/cut', { data: { path, method: 'GET' } })
  await send()
  await expect(page.getByText(/^网络不可用/).first()).toBeVisible()
  await page.request.post('/api/sample/behave')
  await page.reload()
  await ask()
  // The draft has survived the reload. Sending it again must count as the same attempt and not as
  // a new message.
  await expect(form.getByLabel('标题')).toHaveValue('新桥来回')
  await send()
  await expect(form).toBeHidden()
  const { data } = await callAs(page, 'captain', 'GET', path)
  // Splitting at the title gives one piece more than there are matches, so two pieces mean that it
  // was posted exactly once.
  expect(JSON.stringify(data).split('"title":"新桥来回"')).toHaveLength(2)
})

test('the body site chosen for a new injury is there again after a reload', async ({ page }) => {
  const injury = FORMS.at(-1)!
  await openAppAs(page, 'runner', injury.address)
  await injury.open(page)
  await injury.field(page).fill(injury.text)
  await page.reload()
  await expect(injury.field(page)).toHaveValue(injury.text)
  // The draft includes what was pressed, not just what was typed.
  await expect(dialog(page, '我的伤病').getByText('已选：左小腿')).toBeVisible()
})

test('a value that another device has changed meanwhile is kept; the app only asks if both changed the same field', async ({
  page,
  browser,
}) => {
  const [, , profile] = FORMS
  const elsewhere = await pageElsewhere(browser, page)
  // Both forms open before either is saved, so each starts from the same stored profile.
  for (const one of [page, elsewhere]) {
    await openAppAs(one, 'runner')
    await profile!.open(one)
  }
  const save = (one: Page) => dialog(one, '训练档案').getByRole('button', { name: '保存' }).click()
  const highest = (one: Page) => dialog(one, '训练档案').getByRole('textbox', { name: '最大心率' })
  await highest(elsewhere).fill('191')
  await save(elsewhere)
  await expect(dialog(elsewhere, '训练档案')).toBeHidden()
  // This form still shows the highest heart rate from before the other device's save. Saving it
  // must not bring the old value back.
  await profile!.field(page).fill('46')
  await save(page)
  await expect(dialog(page, '训练档案')).toBeHidden()

  await profile!.open(elsewhere)
  await expect(profile!.field(elsewhere)).toHaveValue('46')
  await expect(highest(elsewhere)).toHaveValue('191')
  // Opened while the form elsewhere is open too, so both start from 191 as the highest heart rate.
  await profile!.open(page)
  await highest(page).fill('189')
  await save(page)
  await expect(dialog(page, '训练档案')).toBeHidden()
  // 189 is stored by now, while this form started from 191 and wants 188. Both sides changed the
  // same field, so the app can't decide by itself.
  await highest(elsewhere).fill('188')
  await save(elsewhere)
  await elsewhere
    .getByRole('alertdialog', { name: '别处也改过' })
    .getByRole('button', { name: '用这里的' })
    .click()
  await expect(dialog(elsewhere, '训练档案')).toBeHidden()
})

/** `write` returns the area in which the text was typed. */
const SAID: { what: string; path: string; write: (page: Page, text: string) => Promise<Locator> }[] = [
  {
    what: 'a note on an injury',
    path: '/injuries/*/notes',
    // Returns the topmost dialog, in which the stored note appears too, so that the field and the
    // note can be looked up in the same place.
    async write(page, text) {
      await page.getByRole('tab', { name: '身体' }).click()
      await page.getByRole('button', { name: '伤病管理' }).click()
      await dialog(page, '我的伤病').getByRole('button', { name: /右膝/ }).first().click()
      await page.getByRole('button', { name: '备注', exact: true }).click()
      await page.getByRole('textbox', { name: '备注' }).fill(text)
      return page.getByRole('dialog').last()
    },
  },
  {
    what: 'a comment on a segment',
    path: '/segments/*/comments',
    async write(page, text) {
      await page.goto('/#/segments')
      await page
        .getByRole('button', { name: /环湖一圈/ })
        .first()
        .click()
      const segment = dialog(page, '环湖一圈')
      await segment.getByRole('tab', { name: '江湾跑团' }).click()
      await segment.getByRole('textbox', { name: '写留言' }).fill(text)
      return segment
    },
  },
]

for (const { what, path, write } of SAID) {
  test(`${what} appears only once, though the service’s answer was lost`, async ({ page }) => {
    await openAppAs(page, 'runner')
    const place = await write(page, '下坡收着点')
    // Only the first answer is lost. If the app sends the text again, that request goes through,
    // and the service must not end up with two.
    await page.request.post('/api/sample/cut', { data: { path, method: 'POST', times: 1 } })
    const send = place.getByRole('button', { name: /^(保存|发送)$/ })
    await send.click()
    // Reads the current values of the fields, which aren't part of the text on the page.
    const typed = () =>
      place
        .locator('input, textarea')
        .evaluateAll((all) => all.map((field) => 'value' in field && field.value))
    // An empty field shows that the app considers the text as sent. Counting before this could
    // miss a second copy.
    await expect.poll(typed).not.toContain('下坡收着点')
    await expect(place.getByText('下坡收着点')).toHaveCount(1)
  })
}
