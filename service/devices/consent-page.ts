/*
 * Renders the form with which a runner grants or refuses a vendor's permissions. The permissions
 * to tick come from `PERMISSIONS`, and a vendor with an empty list shows just the buttons. The
 * pressed button is sent as `decision`, next to the `state` that identifies the request.
 */
import { html } from 'hono/html'
import { PERMISSIONS } from './bindings.ts'
import type { Authorization } from './authorizations.ts'

/**
 * Stands in for the vendor's own page, on which the runner chooses what Strivon may read. So it doesn't look like
 * Strivon.
 */

const NAMES = {
  garmin: 'Garmin Connect',
  coros: 'COROS',
  huawei: 'HUAWEI Health',
  suunto: 'Suunto',
  zepp: 'Zepp',
  polar: 'Polar Flow',
}

/**
 * Shortens a Huawei scope to its end, such as `sleep.read`. A name without a slash stays whole,
 * because `lastIndexOf` gives -1 and the slice starts at 0.
 */
const lastPart = (name: string) => name.slice(name.lastIndexOf('/') + 1)

/**
 * The form has no method, so the browser sends its fields in the query. Each ticked box adds a
 * `granted` field with the full name, not the shortened label.
 */
export const consentPage = ({ vendor, state }: Authorization) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${NAMES[vendor]} · 授权</title>
        <style>
          :root {
            color-scheme: light dark;
          }
          body {
            max-width: 24rem;
            margin: 12vh auto;
            padding: 0 1.5rem;
            font: 1rem/1.6 system-ui;
          }
          label {
            display: block;
            padding: 0.4rem 0;
          }
          button {
            display: block;
            width: 100%;
            margin-top: 0.75rem;
            padding: 0.8rem;
            font: inherit;
          }
        </style>
      </head>
      <body>
        <h1>${NAMES[vendor]}</h1>
        <p>Strivon 想读取你的数据：</p>
        <form action="answer">
          <input type="hidden" name="state" value="${state}" />
          ${PERMISSIONS[vendor].map(
            (name) =>
              html`<label
                ><input type="checkbox" name="granted" value="${name}" checked /> ${lastPart(name)}</label
              >`,
          )}
          <button name="decision" value="agree">同意</button>
          <button name="decision" value="refuse">拒绝</button>
          <button name="decision" value="lose-state">同意，但丢掉校验码</button>
        </form>
      </body>
    </html>`
