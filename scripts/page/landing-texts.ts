/*
 * Turns the app's Chinese landing copy, site constants and links into static markup during the
 * build. `readTexts` loads them once from the app's own modules, so a changed text reaches the
 * page with the next build. The result feeds both `structuredData`, which goes into the head, and
 * `plainPage`, which goes into a `noscript` at the start of the body.
 */
import { createLoader } from '../lib/loader.ts'
import { pageTags } from './page-tags.ts'

type Landing = typeof import('../../src/shell/landing/texts.ts')
type Site = typeof import('../../src/lib/host/site.ts')
type Links = typeof import('../../src/lib/host/links.ts')

async function readTexts(mode: string) {
  const loader = await createLoader(mode)
  const load = <Module>(file: string) => loader.ssrLoadModule(file) as Promise<Module>
  try {
    return {
      copy: (await load<Landing>('/src/shell/landing/texts.ts')).LANDING_COPY.zh,
      site: await load<Site>('/src/lib/host/site.ts'),
      links: await load<Links>('/src/lib/host/links.ts'),
    }
  } finally {
    // Runs after all three modules have been awaited, and also if one fails to load, so no loader
    // stays open.
    await loader.close()
  }
}
type Texts = Awaited<ReturnType<typeof readTexts>>

/**
 * One pass over the text, so the `&` of a new reference isn't escaped again: `<` becomes `&#60;`.
 * Quotes are included because `link` also puts the result into an attribute.
 */
const escapeHtml = (text: string) => text.replaceAll(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** For browsers without scripts, and some search engines */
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

/** Structured data for search engines: the site, its operator and the app */
function structuredData({ copy, site, links }: Texts): string {
  // `JSON.stringify` leaves out properties that are `undefined`, so without an origin no `url` is
  // written.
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

/** Writes the landing page's texts into the built page, for browsers and search engines that don't run scripts. */
export const landingTexts = () =>
  pageTags('strivon-landing-texts', async (mode) => {
    const texts = await readTexts(mode)
    // The `application/` type also keeps this script out of the hashes in `content-policy.ts`.
    return [
      {
        tag: 'script',
        attrs: { type: 'application/ld+json' },
        children: structuredData(texts),
        injectTo: 'head',
      },
      { tag: 'noscript', children: plainPage(texts), injectTo: 'body-prepend' },
    ]
  })
