/*
 * Follows one mention from the service to a system notification and on to the discussion tab. The
 * service worker is registered and ready before the app opens, then the page is made to look
 * hidden, and a sample notice is posted. The notification is read and tapped through the worker's
 * registration.
 */
import { chromium } from '../playwright.config.ts'
import { aMomentLater, expect, openAppAs, passFirstChecks, test } from './support/journey.ts'

// The headless shell shows no notifications.
test.use({ serviceWorkers: 'allow', launchOptions: { executablePath: chromium } })

test('a browser shows a notification of a mention while the page is hidden, and a tap opens the discussion', async ({
  page,
  context,
}) => {
  await context.grantPermissions(['notifications'])
  await page.goto('/')
  await page.evaluate(async () => {
    localStorage.setItem('klvr_discussion_notifications_enabled', 'true')
    await navigator.serviceWorker.register('/service-worker.js')
    await navigator.serviceWorker.ready
  })
  await page.clock.install()
  await openAppAs(page, 'runner')
  // The notification is expected only of a hidden page, so this has to precede the notice.
  await page.evaluate(() => Object.defineProperty(document, 'hidden', { value: true }))
  await passFirstChecks(page)

  const text = '高明 在讨论区 @了你：周日谁带水'
  const content = { teamId: 501, messageId: 7, text }
  const notice = { person: 'runner', type: 'TEAM_MENTION', title: '讨论区有人提到你', content }
  await page.request.post('/api/sample/notify', { data: notice })
  const shown = () =>
    page.evaluate(async () => {
      const notifications = await (await navigator.serviceWorker.ready).getNotifications()
      return notifications.map(({ title, body }) => [title, body])
    })
  await expect.poll(() => aMomentLater(page, shown)).toEqual([[notice.title, text]])
  // A page test cannot tap a system notification. The script runs inside the worker instead and
  // hands its click listener an event with the real notification.
  await context.serviceWorkers()[0]!.evaluate(`registration.getNotifications().then(([notification]) => {
    dispatchEvent(new NotificationEvent('notificationclick', { notification }))
  })`)
  await expect(page.getByRole('tab', { name: /^讨论/ })).toHaveAttribute('aria-selected', 'true')
  // The tap must also have closed the notification.
  expect(await shown()).toEqual([])
})
