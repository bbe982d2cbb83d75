/** The skills that every workspace has, for when its own list can't be read. */
import type { WorkspaceSkill } from '@/core/records'

/**
 * Only items is required. Code that reads total or generatedAt from such a list has to allow for
 * undefined, even though the catalogue at the end of this module sets both. The type doesn't tie
 * total to items either, so whoever builds a list has to keep the two in step.
 */
export interface WorkspaceSkillList {
  items: WorkspaceSkill[]
  total?: number
  generatedAt?: string
}

/**
 * Goes to each row whose first cell is a bare name, such as analytics. Changing it moves all of
 * those skills at once, while rows with a number of their own, such as ads 2.0.2 or sms 1.0.1,
 * stay where they are. A skill that is to keep the present version through such a change needs
 * that number written into its row first.
 */
const USUAL_VERSION = '2.0.1'

/**
 * One line a skill: its name, with a version where it isn't the usual one | what the user wants | phrases that also
 * call for it | what belongs to neighbours.
 */
const ROWS = `
ab-testing | plan, design or judge an A/B test or a whole programme of experiments, from the first hypothesis to the decision about what to ship | split test, multivariate test, statistical significance, sample size, which version wins, test this headline, how long should the test run | the tracking behind a test: analytics; what to change on the page: cro
ad-creative | write, vary and improve the words of ads at scale, for search, social or display, within the limits of each format | ad copy, headlines for ads, ad variations, creative fatigue, more versions of this ad, responsive search ads, primary text | budgets, bidding and targeting: ads; pictures and their sizes: image
ads 2.0.2 | set up, run or repair paid advertising, with its campaigns, audiences, budgets and bidding | paid ads, pay per click, cost per click, return on ad spend, retargeting, lookalike audience, my campaign doesn't deliver, ad budget | the words of the ads: ad-creative; the page that they lead to: cro
ai-seo 2.0.2 | be found and quoted in the answers of AI assistants and AI search, and not only in lists of links | answer engine, generative engine optimisation, cited by assistants, AI overviews, show up in chat answers, machine-readable pages, llms.txt | classic ranking problems: seo-audit; structured data: schema
analytics | set up, extend or audit the tracking of a site or an application, so that its numbers can be trusted | tracking plan, events, conversion tracking, tag manager, campaign parameters, attribution, my numbers don't match, measure sign-ups | experiments on top of the numbers: ab-testing; forecasts and pipelines: revops
aso | improve how an application is found and chosen in an app store, with its title, keywords, pictures and reviews | app store optimisation, app listing, app keywords, store screenshots, app ratings, more downloads, app description | search on the web: seo-audit; what happens after the download: onboarding
churn-prevention | keep customers who are about to leave, with a fair way to cancel, offers that save the account and second tries for failed payments | churn, cancellation flow, save offer, dunning, failed payment, win back, exit survey, why do people cancel | first steps of new customers: onboarding; what the plans cost: pricing
co-marketing | find partners and plan something together that helps both, such as a shared webinar, a bundle or an integration launch | partner marketing, joint campaign, co-branded, cross-promotion, partnership idea, integration launch, shared audience | rewards for those who recommend: referrals; the launch itself: launch
cold-email | write first e-mails to businesses that don't know the sender, and the follow-ups that get an answer without being a nuisance | outreach, cold outreach, prospecting e-mail, follow-up sequence, nobody replies, subject lines, sales e-mail, break-up e-mail | finding whom to write to: prospecting; e-mails to those who have signed up: emails
community-marketing | build, grow or revive a community around a product, and have it help the product grow | community, forum, ambassadors, user group, chat server, engagement is dropping, community events, super users | posts on social networks: social; rewards for recommending: referrals
competitor-profiling | learn what competitors offer, to whom and at what price, from their own sites and other public sources | competitor research, competitive analysis, what does this competitor do, teardown, market map, compare features, battle card facts | pages that compare products: competitors; material for sales calls: sales-enablement
competitors | write pages for people who compare products, such as alternatives to a rival or one product against another | versus page, alternative page, comparison page, switch from, comparison table, competitor landing page, better than | the facts about a rival: competitor-profiling; many such pages from one template: programmatic-seo
content-strategy | decide what content to make, for whom, in which order, and how it is to reach its readers | content plan, topic clusters, editorial calendar, what should we write about, blog strategy, content pillars, content ideas | the writing itself: copywriting; pages from data: programmatic-seo
copy-editing | make existing marketing texts clearer, shorter or fresher without changing what they say | edit this copy, proofread, polish, tighten this, does this read well, refresh old text, too long, wrong tone | new texts from nothing: copywriting; structure and offers of a page: cro
copywriting | write or rewrite the words of a marketing page, such as a home page, a landing page, a feature page or a price page | write copy, headline, value proposition, call to action, hero text, landing page text, make this more convincing | polishing what is there: copy-editing; e-mails: emails
cro | have more visitors of a page or a form do what it asks of them | conversion rate, landing page doesn't convert, too many drop out, shorter form, trust signals, friction, optimise this page | trying changes on real visitors: ab-testing; forms for new accounts: signup
customer-research | plan interviews and surveys, or make sense of what customers have said in calls, reviews and support requests | customer interviews, jobs to be done, voice of the customer, survey questions, review mining, personas, what do customers want | how the product is then presented: product-marketing; what rivals do: competitor-profiling
directory-submissions | get a product listed in directories, lists and marketplaces that its customers really read | submit to directories, product listing sites, startup directories, get listed, software marketplaces, backlinks from listings, review sites | the big day on a launch site: launch; ranking in search: seo-audit
emails | plan or write e-mails for people who have signed up, from the welcome to the reminder and the newsletter | e-mail sequence, drip campaign, lifecycle e-mails, welcome series, newsletter, re-engagement, nurture, onboarding e-mails | e-mails to strangers: cold-email; short messages to phones: sms
free-tools | plan, judge or build a small free tool that brings a product to the people who need it | free tool, calculator, generator, checker, engineering as marketing, interactive tool, grader, tool for leads | guides and templates in exchange for an address: lead-magnets; many tool pages: programmatic-seo
image 2.0.3 | choose or prepare pictures for marketing in the right sizes and formats for each place in which they show | image sizes, banner dimensions, social preview picture, file format, asset specifications, thumbnails, picture for this post | moving pictures: video; words for ads: ad-creative
launch | plan the launch of a product or a feature, or its announcement, so that the right people hear of it on time | launch plan, product launch, announcement, release day, launch checklist, waiting list, beta, go to market | listings that last longer than a day: directory-submissions; partners who join in: co-marketing
lead-magnets | plan or write something useful that people get in exchange for their address, such as a guide, a checklist or a template | lead magnet, gated content, e-book, checklist, template download, content upgrade, grow my list | tools instead of texts: free-tools; what subscribers get next: emails
marketing-ideas | find ideas for marketing a software product that suit its stage, its budget and its team | marketing ideas, how do I promote this, growth ideas, what else could we try, marketing plan, get first customers, channels | planned content: content-strategy; paid channels: ads
marketing-psychology | use what is known of how people decide to make marketing clearer and more convincing, without tricking anyone | psychology, cognitive bias, social proof, scarcity, anchoring, why people buy, persuasion, behavioural science | texts that apply it: copywriting; prices that apply it: pricing
onboarding | help new users reach the first moment in which a product is worth its while, and come back for more | onboarding, activation, first run, empty state, set-up checklist, time to value, users don't come back, product tour | the form before it: signup; e-mails along the way: emails
paywalls | design or improve the screens inside a product on which people upgrade, from the trial's end to the limit of a plan | paywall, upgrade screen, upsell, free trial ends, feature gate, limit reached, convert free users, in-app purchase | what the plans hold and cost: pricing; popups on a site: popups
popups | plan or improve popups, modals and banners that ask visitors for something without driving them away | popup, modal, banner, exit intent, slide-in, announcement bar, collect addresses, overlay | upgrade screens inside a product: paywalls; what is offered in exchange: lead-magnets
pricing | decide what a product costs, how its plans differ, and how a new price is brought to customers | pricing, plans, packages, price increase, value metric, freemium or trial, willingness to pay, monetisation | the screens that sell a plan: paywalls; the words of the price page: copywriting
product-marketing | write down or bring up to date what a product is, for whom and why, as the ground for all other marketing work | positioning, product context, target audience, ideal customer, messaging, differentiation, describe my product, marketing context | learning from customers first: customer-research; announcing what is new: launch
programmatic-seo | make many useful search pages from a template and data, without filling the index with empty ones | programmatic pages, pages at scale, template pages, location pages, directory pages, integration pages, long tail keywords | how the pages hang together: site-architecture; why pages don't rank: seo-audit
prospecting 1.0.1 | find companies and people who fit the product, and tell which of them are worth a first message | prospecting, lead list, qualify leads, ideal customer profile, buying signals, find companies, account research, who should I contact | the message to them: cold-email; handing leads to sales: revops
referrals | design, start or improve a programme in which customers or partners recommend a product and are thanked for it | referral programme, refer a friend, affiliate programme, word of mouth, ambassador reward, commission, invite others | campaigns with other companies: co-marketing; a place where fans meet: community-marketing
revops | have marketing, sales and success work with the same leads, stages and numbers, from the first contact to the renewal | revenue operations, lead scoring, lead routing, pipeline stages, hand-off to sales, customer database hygiene, marketing qualified lead | the tracking behind it: analytics; material for sellers: sales-enablement
sales-enablement | make what sellers need in front of customers, such as decks, one-pagers, answers to objections and demo scripts | sales deck, pitch deck, one-pager, objection handling, battle card, demo script, proposal template, talk track | facts about rivals: competitor-profiling; first e-mails to strangers: cold-email
schema | add, repair or plan structured data, so that search engines understand a page and show it richly | schema markup, structured data, rich results, JSON-LD, star ratings in search, FAQ markup, breadcrumbs markup, product markup | answers of AI assistants: ai-seo; other search problems: seo-audit
seo-audit | find out why a site or a page isn't found in search, or has lost its place, and what to do first | SEO audit, technical SEO, rankings dropped, not indexed, crawl errors, page speed, meta tags, why don't I rank, core web vitals | structured data: schema; the order of pages and links: site-architecture
signup | make it easier to open an account, a trial or a demo, from the first field to the confirmed address | sign-up form, registration, create account, trial sign-up, too many fields, single sign-on button, people abandon registration | other forms and pages: cro; what comes after the account: onboarding
site-architecture | plan or reorder the pages of a site, with their addresses, menus and the links between them | site structure, sitemap, navigation, URL structure, page hierarchy, internal links, information architecture, breadcrumbs | pages made from data: programmatic-seo; topics of the pages: content-strategy
sms 1.0.1 | plan or write marketing by text message, with consent, timing and words that fit on a phone | SMS, text messages, MMS, text campaign, opt-in keyword, abandoned cart text, message timing, short code | the same by e-mail: emails; keeping those who want to leave: churn-prevention
social | plan, write or reuse posts for social networks, and find a rhythm that can be kept up | social media, post ideas, thread, carousel, content calendar, hook, repurpose this article, grow my following, personal brand | paid posts: ads; short films: video
video 2.0.2 | plan and make marketing videos with the help of AI tools, from the script to the finished cut | video, explainer, demo video, AI avatar, short clip, script for a video, voice-over, storyboard, video ad | still pictures: image; where the videos are posted: social`

const listed = (phrases: string): string =>
  phrases
    .split(', ')
    .map((phrase) => `"${phrase}"`)
    .join(', ')

/**
 * Makes a sentence of each neighbour. In the row of ab-testing, "what to change on the page: cro"
 * becomes "For what to change on the page, see marketing/cro." Entries are parted by a semicolon
 * and a space, so commas may be used freely within them. The first group is greedy, so the last
 * colon followed by a space is the one that counts, and what follows it must be the bare name of a
 * skill. An entry without such a colon doesn't match and stays as it was, with no full stop added.
 */
const pointers = (neighbours: string): string =>
  neighbours
    .split('; ')
    .map((entry) => entry.replace(/^(.+): (.+)$/, 'For $1, see marketing/$2.'))
    .join(' ')

/**
 * Runs once, when the module is loaded, and keeps the order of the rows. Each importer therefore
 * shares the same array and objects, and a change made to them in one place shows everywhere. The
 * trim removes the line break after the opening backtick, which would otherwise become a first row
 * without a name and a skill with the slug "marketing/". For the same reason there can be no blank
 * lines between rows, and a row can't be wrapped: its second half would count as another skill.
 */
const items = ROWS.trim()
  .split('\n')
  .map((row): WorkspaceSkill => {
    // The separator is a bar with a space on both sides, and the order of the cells is fixed, as
    // only their position tells them apart. A fifth cell would be dropped without notice. A
    // missing cell becomes an empty string, so the row still gives a skill, but one with a gap in
    // its description: without neighbours, for example, the text just ends in a space after "in
    // other words."
    const [head = '', wish = '', phrases = '', neighbours = ''] = row.split(' | ')
    // Splits "ads 2.0.2" into the name ads and the version 2.0.2, while "analytics" has no second
    // part and gets the usual version. Names therefore need hyphens in place of spaces: "ab
    // testing" would become a skill called ab with the version testing. The default steps in only
    // for a part that is absent, so two spaces before the number would give an empty version.
    const [name = '', version = USUAL_VERSION] = head.split(' ')
    // The slug carries the same marketing/ prefix that pointers writes, so a reference in one
    // description matches the slug of another skill, and a change to the prefix has to be made in
    // both places. The wish is placed after "When the user wants to" and followed by a full stop.
    // It must therefore start with a plain verb and end without punctuation, as in "plan or write
    // marketing by text message, with consent, timing and words that fit on a phone".
    return {
      slug: `marketing/${name}`,
      name,
      category: 'marketing',
      description:
        `When the user wants to ${wish}. Also use this when the user mentions ${listed(phrases)}, or describes the ` +
        `same need in other words. ${pointers(neighbours)}`,
      version,
    }
  })

/**
 * Has the same shape as any other WorkspaceSkillList, so a reader can treat it as one. The total
 * is taken from the rows and follows when one is added or removed. The time is a fixed text in
 * UTC: it doesn't tell when the module was loaded, and it stays the same when the rows change
 * unless it is edited along with them.
 */
export const bundledSkillsCatalog: WorkspaceSkillList = {
  items,
  total: items.length,
  generatedAt: '2026-09-15T02:27:05.165Z',
}
