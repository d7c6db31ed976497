import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'
import { MINI_PROGRAM_SDK_URL } from '../../src/lib/host/native/mini-program-sdk.ts'

/** The iOS app serves the page under its own scheme. */
const OWN = "'self' capacitor:"
/** The mini-program's script calls its host through frames with these schemes. */
const HOST_FRAMES = 'weixin: wvjbscheme:'

type Settings = Record<string, string | undefined>

/** All distinct origins in a setting. Relative addresses have none; `https://*.host` stays as it is. */
const originsIn = (setting = '') =>
  (setting.match(/https?:\/\/[^\s/"';]+/g) ?? []).filter(
    (origin, index, all) => all.indexOf(origin) === index,
  )

/** Hashes of the inline scripts, which the policy then allows */
const scriptsIn = (html: string) =>
  [...html.matchAll(/<script(?![^>]* (?:src=|type="application\/))[^>]*>([^]*?)<\/script>/g)].map(
    ([, code]) => `'sha256-${createHash('sha256').update(code!).digest('base64')}'`,
  )

/** What the page may run, load and request, so that no text by the coach or another runner is run as a script */
function policyOf(html: string, settings: Settings): string {
  const service = originsIn(settings.VITE_API_BASE)
  const map = originsIn([settings.VITE_MAP_SDK_URL, settings.VITE_MAP_ORIGINS].join(' '))
  const pictures = originsIn([settings.VITE_SATELLITE_TILE_URLS, settings.VITE_BETA_GROUP_QR_URL].join(' '))
  const miniProgram = originsIn(settings.VITE_MINI_PROGRAM_SDK_URL || MINI_PROGRAM_SDK_URL)
  const rules = {
    'default-src': [OWN, ...service, ...map],
    'script-src': [OWN, ...scriptsIn(html), ...map, ...miniProgram],
    'worker-src': [OWN, 'blob:'],
    'connect-src': [OWN, ...service, ...map, ...originsIn(settings.VITE_MAP_BACKGROUND_URL)],
    'img-src': [OWN, 'data: blob:', ...service, ...map, ...pictures],
    'media-src': [OWN, 'blob:', ...service],
    'font-src': [OWN, 'data:', ...map],
    // Components and charts use `style` attributes, and the select component inserts a style sheet.
    'style-src': [OWN, "'unsafe-inline'", ...map],
    'frame-src': [OWN, HOST_FRAMES],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'self'"],
  }
  return Object.entries(rules)
    .map(([name, sources]) => [name, ...new Set(sources)].join(' '))
    .join('; ')
}

/** Writes the policy into each built page, after the plugins that add inline scripts. */
export function contentPolicy(): Plugin {
  let settings: Settings = {}
  return {
    name: 'strivon-content-policy',
    apply: 'build',
    configResolved(config) {
      settings = config.env
    },
    transformIndexHtml: {
      order: 'post',
      handler: (html) =>
        html.replace(
          /<meta charset="utf-8" \/>/,
          (charset) =>
            `${charset}\n    <meta http-equiv="Content-Security-Policy" content="${policyOf(html, settings)}" />`,
        ),
    },
  }
}
