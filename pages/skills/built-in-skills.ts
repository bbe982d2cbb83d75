/** The skills that every workspace has, for when its own list can't be read. */
import type { WorkspaceSkill } from '@/core/records'

export interface WorkspaceSkillList {
  items: WorkspaceSkill[]
  total?: number
  generatedAt?: string
}

const USUAL_VERSION = '2.0.1'

/** "name version: what it is about"; the usual version is left out. */
const ROWS = `
ab-testing: planning and running A/B tests and experiment programmes
ad-creative: generating and iterating ad copy at scale
ads 2.0.2: paid advertising campaigns, targeting and bidding
ai-seo 2.0.2: being cited in AI search answers
analytics: setting up and auditing analytics tracking
aso: app store listing optimisation
churn-prevention: cancellation flows, save offers and failed payments
co-marketing: partner marketing and joint campaigns
cold-email: business cold e-mails and follow-up sequences
community-marketing: building communities for growth
competitor-profiling: researching competitors from their sites
competitors: comparison and alternative pages
content-strategy: planning what content to make
copy-editing: editing and refreshing existing copy
copywriting: writing copy for marketing pages
cro: raising conversion on pages and forms
customer-research: conducting and synthesising customer research
directory-submissions: submitting a product to directories
emails: e-mail sequences and lifecycle programmes
free-tools: free tools as marketing
image 2.0.3: marketing image sizes, formats and asset specs
launch: product launches and announcements
lead-magnets: lead magnets for e-mail capture
marketing-ideas: marketing ideas for software products
marketing-psychology: psychology and behavioural science in marketing
onboarding: activation after sign-up
paywalls: in-app paywalls and upgrade screens
popups: popups, modals and banners for conversion
pricing: pricing, packaging and monetisation
product-marketing: the product marketing context document
programmatic-seo: search pages at scale from templates and data
prospecting 1.0.1: finding and qualifying prospects
referrals: referral and affiliate programmes
revops: revenue operations and lead hand-off
sales-enablement: sales collateral and pitch material
schema: structured data markup
seo-audit: diagnosing search ranking issues
signup: sign-up and registration flows
site-architecture: page hierarchy, navigation and URL structure
sms 1.0.1: SMS and MMS marketing
social: social media content
video 2.0.2: producing video with AI tools`

const items = ROWS.trim()
  .split('\n')
  .map((row): WorkspaceSkill => {
    const [head = '', subject = ''] = row.split(': ')
    const [name = '', version = USUAL_VERSION] = head.split(' ')
    return {
      slug: `marketing/${name}`,
      name,
      category: 'marketing',
      description: `When the user wants help with ${subject}.`,
      version,
    }
  })

export const bundledSkillsCatalog: WorkspaceSkillList = {
  items,
  total: items.length,
  generatedAt: '2026-09-15T02:27:05.165Z',
}
