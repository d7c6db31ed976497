import { createHash } from 'node:crypto'
import type { AndroidUpdateManifest } from '../../src/shell/renewal/android-update.ts'
import type { WebBundleManifest } from '../../src/shell/renewal/web-bundle.ts'
import { ok, type Routes } from '../responses.ts'
import { worldPart } from '../world.ts'

/**
 * Stands in for the product's site, where the apps look for the newest web bundle and the newest Android app.
 * `fake-host.ts` sends their requests here. Nothing is published until a test releases it.
 */

interface Published {
  bundle?: { manifest: WebBundleManifest; archive: string }
  android?: AndroidUpdateManifest
}

const published = worldPart('product-site', (): Published => ({}))
const DOWNLOAD_PAGE = 'https://strivon.example/downloads/android/'

const routes: Routes = (api) => {
  api.get('/sample/site/app-web/latest.json', (c) => {
    const { bundle } = published(c.get('world'))
    return bundle ? c.json(bundle.manifest) : c.notFound()
  })
  api.get('/sample/site/app-web/:file', (c) => {
    const { bundle } = published(c.get('world'))
    return bundle ? c.body(bundle.archive) : c.notFound()
  })
  api.get('/sample/site/downloads/android/latest.json', (c) => {
    const { android } = published(c.get('world'))
    return android ? c.json(android) : c.notFound()
  })

  /**
   * POST release-bundle {version: 'b00000000002'}   a new web bundle is out; with {starts: false} it doesn't start, with
   *                                                 {isSpoilt: true} its archive isn't what was announced
   */
  api.post('/sample/release-bundle', async (c) => {
    const { version, shell = 4, starts = true, isSpoilt = false } = await c.req.json()
    const archive = JSON.stringify({ version, starts })
    const manifest: WebBundleManifest = {
      schemaVersion: 1,
      version,
      shell,
      url: `${new URL(c.req.url).origin}/app-web/${version}.zip`,
      sha256: createHash('sha256').update(archive).digest('hex'),
      size: archive.length,
      builtAt: c.get('world').now().toISOString(),
    }
    published(c.get('world')).bundle = { manifest, archive: isSpoilt ? `${archive} ` : archive }
    return ok(c, manifest)
  })

  /** POST release-android {versionCode: 43, minimumSupportedVersionCode: 0, releaseNotes: ['…']}  a new Android app is out */
  api.post('/sample/release-android', async (c) => {
    const { versionCode, minimumSupportedVersionCode = 0, releaseNotes = [] } = await c.req.json()
    const manifest: AndroidUpdateManifest = {
      schemaVersion: 1,
      channel: 'stable',
      compatibilityPolicy: 'server-announced',
      minimumSupportedVersionCode,
      downloadPageUrl: DOWNLOAD_PAGE,
      latest: {
        versionName: `1.${versionCode - 34}.0`,
        versionCode,
        downloadUrl: `${DOWNLOAD_PAGE}strivon-${versionCode}.apk`,
        publishedAt: c.get('world').now().toISOString(),
        releaseNotes,
      },
    }
    published(c.get('world')).android = manifest
    return ok(c, manifest)
  })
}

export default routes
