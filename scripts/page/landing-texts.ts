import type { HtmlTagDescriptor, Plugin } from 'vite'
import { createLoader } from '../lib/loader.ts'

async function readTexts(mode: string) {
  const loader = await createLoader(mode)
  try {
    const { LANDING_COPY } = await loader.ssrLoadModule('/src/shell/landing/texts.ts')
    return {
      copy: (LANDING_COPY as (typeof import('../../src/shell/landing/texts.ts'))['LANDING_COPY']).zh,
      site: (await loader.ssrLoadModule(
        '/src/lib/host/site.ts',
      )) as typeof import('../../src/lib/host/site.ts'),
      links: (await loader.ssrLoadModule(
        '/src/lib/host/links.ts',
      )) as typeof import('../../src/lib/host/links.ts'),
    }
  } finally {
    await loader.close()
  }
}
type Texts = Awaited<ReturnType<typeof readTexts>>

const escapeHtml = (text: string) => text.replaceAll(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** For visitors without scripts, among them some search engines. */
function plainPage({ copy, site }: Texts): string {
  const link = (href: string, text: string) => `<a href="${escapeHtml(href)}">${escapeHtml(text)}</a>`
  const features = copy.features.map(
    ({ title, body }) => `<h3>${escapeHtml(title)}</h3><p>${escapeHtml(body)}</p>`,
  )
  return [
    `<h1>${copy.brand} ${copy.tagline}</h1>`,
    `<h2>${copy.hero.titleTop}<br>${copy.hero.titleBottom}</h2>`,
    ...features,
    '<p>',
    [
      link(site.ANDROID_DOWNLOAD_PAGE_URL, copy.footer.android),
      link(site.TEAM_SITE_URL, copy.footer.about),
      link(site.PRIVACY_POLICY_PATH, copy.footer.privacy),
      link(site.USER_AGREEMENT_PATH, copy.footer.agreement),
    ].join(' · '),
    `</p><p>© ${escapeHtml(site.OPERATOR_NAME)}</p>`,
  ].join('')
}

/** What search engines read of the site, its operator and the app. */
function structuredData({ copy, site, links }: Texts): string {
  const url = links.PUBLIC_SITE_ORIGIN || undefined
  const operator = { '@type': 'Organization', name: site.OPERATOR_NAME, url }
  const named = { name: copy.brand, alternateName: `${copy.brand} ${copy.tagline}`, url }
  const graph = [
    { '@type': 'WebSite', ...named, inLanguage: 'zh-CN', publisher: operator },
    {
      '@type': 'SoftwareApplication',
      ...named,
      description: copy.features.map(({ body }) => body).join(''),
      applicationCategory: 'HealthApplication',
      operatingSystem: 'Android, iOS, Web',
      featureList: copy.features.map(({ title }) => title),
      publisher: operator,
    },
  ]
  return JSON.stringify({ '@context': 'https://schema.org', '@graph': graph }).replaceAll('<', '\\u003c')
}

/** Writes the landing page's texts into the built page for whoever does not run its program. */
export function landingTexts(): Plugin {
  let mode = 'production'
  return {
    name: 'strivon-landing-texts',
    apply: 'build',
    configResolved(config) {
      mode = config.mode
    },
    async transformIndexHtml(_, { path }): Promise<HtmlTagDescriptor[]> {
      if (path !== '/index.html') return []
      const texts = await readTexts(mode)
      return [
        {
          tag: 'script',
          attrs: { type: 'application/ld+json' },
          children: structuredData(texts),
          injectTo: 'head',
        },
        { tag: 'noscript', children: plainPage(texts), injectTo: 'body-prepend' },
      ]
    },
  }
}
