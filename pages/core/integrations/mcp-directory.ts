/**
 * The tool servers of the catalogue by id and name. Whoever shows the work of agents needs these; all else about the
 * servers is in `mcp-catalog.ts`, which loads with the screens where people connect them.
 */
import { capitalizeWords } from '../capitalize'
import { avatarColor } from '../theme/avatar-color'

/**
 * One row of the catalogue as callers get it. `id` and `name` are settled when the module loads,
 * while `logo` is worked out whenever it is read.
 */
export interface McpListing {
  /** Also the name of the first server that is set up from the row, and a part of the names of its tools. */
  id: string
  /**
   * The text behind "=" in the row, else what `capitalizeWords` makes of the id.
   */
  name: string
  /** The address of a picture; empty without one. */
  logo: string
}

/** In the order of the catalogue. A name stands behind its id where the id doesn't tell it. */
const ROWS = `
attio, apollo, hunter, instantly, highlevel=HighLevel, lemlist, gong, zoho, klaviyo, brevo, buffer, hootsuite,
webflow, wix, wordpress=WordPress, canva, intercom, helpscout=Help Scout, zendesk, fireflies, fathom, granola,
otter, tldv=tl;dv, circleback, readai=Read AI, calendly, cal, coda, linear, trello, asana, clickup=ClickUp,
monday=monday, airtable, n8n=n8n, googlemaps=Google Maps, todoist, miro, lucid, mem, harvest, zapier,
pandadoc=PandaDoc, jotform, alpha_vantage, paypal=PayPal, ramp, xero, expensify, shopify, appsflyer=AppsFlyer,
coupler, posthog=PostHog, hex, pendo, snowflake, databricks, dbt=dbt, elastic, cloudflare_bindings,
cloudflare_observability, cloudflare_builds, cloudflare_radar, medusa, gitlab=GitLab, netlify, neon, grafana,
datadog, newrelic=New Relic, pagerduty=PagerDuty, render, digitalocean=DigitalOcean, apify, firecrawl, tavily,
brightdata=Bright Data, context7, algolia, exa, vapi, speko, ashby, workable,
mcp_302ai_browseruse_mcp_server=302.AI BrowserUse, adamik_mcp_server=Adamik, adspirer, agent_never_give_up,
agentkit_chargebee=Chargebee AgentKit, agentops=AgentOps, agentql=AgentQL, agentrpc=AgentRPC, ahrefs,
akave_storage, alby_bitcoin_payments, alibaba_cloud, alibaba_cloud_adb_mysql=Alibaba Cloud ADB MySQL,
alibaba_cloud_function_compute, alibaba_cloud_observability, alibaba_cloud_supabase, allvoicelab=AllVoiceLab,
amplitude, antv_visualization_libraries=AntV Visualization Libraries, anycrawl=AnyCrawl, api_market=API.market,
aquaview, arca, argo_cd=Argo CD, arize_phoenix, artemis, astra_db, astro_airflow_mcp=Astro Airflow, bitbucket,
aws_documentation=AWS Documentation, axiom_query, baidu_maps, balldontlie=BALLDONTLIE, bankless_onchain,
binalyze_air, biocontextai_knowledgebase_mcp=Biocontextai Knowledgebase,
biomcp_biomedical_database_integration=BioMCP, bitrefill, bitrix24, bnbchain=BNB Chain, brave_search,
bright_security, browserbase, browsercat=BrowserCat, browserless, browserstack=BrowserStack,
bucket_feature_flagging, buildkite, mcp_byul=Byul, catchmetrics=CatchMetrics, chainfetch=ChainFetch,
chrome_devtools=Chrome DevTools, chronulus_ai_forecasting=Chronulus AI Forecasting, circleci=CircleCI, clay,
clerk, clickhouse=ClickHouse, close, cloudflare_ai_gateway=Cloudflare AI Gateway, cloudflare_browser_rendering,
cloudflare_container_sandbox, cloudflare_documentation, lex_tools_codebase_context_dumper, coderide=CodeRide,
coinstats=CoinStats, company_ethics_information_boikot, confluence, confluent_cloud, container_inc, contentful,
coresignal, crawleo, crowdstrike_falcon=CrowdStrike Falcon, cryptorefills=CryptoRefills, currents_test_results,
customerio=Customer.io, cycloid, cycode_security_scanner, dart_project_management, dataforseo=DataForSEO,
dataworks, dbhub_universal_database_gateway=DBHub, deepcon, deepl_translator=DeepL Translator,
deepwiki=DeepWiki, deployhq_mcp_server=DeployHQ, devcycle=DevCycle, devhub_cms=Devhub CMS, devopness,
dexpaprika, dice, docfork, dodo_payments, dollhousemcp=DollhouseMCP, dumpling_ai=Dumpling AI, dynatrace,
dynatrace_managed_mcp_server=Dynatrace Managed, e2b_sandboxes=E2B Sandboxes, ean_search=EAN Search,
earningsfeed, ecosyste_ms_package_data=ecosyste.ms Package Data, egnyte, elevenlabs=ElevenLabs, enigma,
epicshop_workshop, equinix, eregulations, etoro_mcp_server=eToro, exa_search, eyevinn_open_source_cloud,
feishu_lark, fetchserp=FetchSERP, fewsats, figma, filesystem, financial_datasets, findmine_shopping_stylist,
findyourfivepm, firebase, flatfile, flight_search, flipt_feature_flag_management, fluora_mcp=Fluora,
forevervm=foreverVM, framer, galileo, generect, gentoro, gistpad_github_gists=GistPad, github=GitHub,
gitmcp=GitMCP, glean, glif, globalping, gologin=GoLogin, google_workspace_developer_tools,
gossiper_shopify_admin, grafana_2, grafana_ui_mcp_server=Grafana UI, graphlit, grep, grounddocs,
growthbook=GrowthBook, guru, hell_admin, heroku, heygen=HeyGen, himalayas_remote_jobs, hologres,
hostinger_api=Hostinger API, html_css_to_image=HTML/CSS to Image, hubble_ai_solana=Hubble AI Solana,
hubspot=HubSpot, huggingface=HuggingFace, hydrolix, hyperbrowser, iam_policy_autopilot=IAM Policy Autopilot,
icons8, iexec_mcp_server=Iexec, infisical_secrets_management, infranodus=InfraNodus, install_md=install.md,
io_aerospace=IO Aerospace, iplocate, json_resume_enhancer=JSON Resume Enhancer, jsoncut_mcp_server=Jsoncut,
jxbrowser=JxBrowser, kagi_search, kalendis, keboola_mcp_server=Keboola, keywordspeopleuse=KeywordsPeopleUse,
kismet_travel, kiwi_flight_search, knowledge_graph_memory, lara_translate, lark_base, lemonado,
letsbonk_solana_token_launcher, lightning_tools, linkly, logfire, lumbretravel, magic, magic_ui=Magic UI,
freepik, mailgun_mcp_server=Mailgun, mailmodo, mailtrap_email_api=Mailtrap Email API, make, mapbox,
mapbox_devkit, marlo, mastergo_design, mastra_docs, mcdonald_s_china=McDonald's China, mcp_bitnovo_pay=Bitnovo
Pay, mcp_macaco_playwright=Macaco Playwright, mcp_upstage_server=Upstage, mcpbundles_hub=MCPBundles Hub, mem0,
mercado_pago, mercury, mermaid_chart, metricool, microsoft_docs, minimax_multimodal, mixpanel,
mobile_text_alerts, mongodb=MongoDB, mongodb_atlas=MongoDB Atlas, moralis_web3_api=Moralis Web3 API,
motherduck_duckdb=MotherDuck, mureka_ai_music_generation=Mureka AI Music Generation,
mux_video_and_data_platform, mymcpspace=MyMCPSpace, near_mcp=NEAR, nextjs=Next.js, nia, nile_database,
nodit_blockchain_context, nomad_stays, norman_finance, notion, novacv=NovaCV, novita_ai_gpu_cloud=Novita AI GPU
Cloud, nullplatform_api_mcp=Nullplatform API, nuxt_seo_free=Nuxt SEO, nuxt_seo_pro=Nuxt SEO Pro,
nylas_api_mcp_server=Nylas API, octagon_deep_research_mcp=Octagon Deep Research, octagon_investment_research,
octomind_e2e_test_automation=Octomind E2E Test Automation, offorte, oh_my_posh, oktopost_mcp_server=Oktopost,
open_ai_docs=OpenAI Docs, openfeature_mcp_server=OpenFeature, opensubtitles_mcp_server=Opensubtitles,
opentofu_registry=OpenTofu Registry, optuna, ovhcloud=OVHcloud, oxylabs_web_scraping, paddle,
pageindex=PageIndex, pangea, panther_labs, paper_invest, parallel_search, patternfly_mcp_server=PatternFly,
pdf_co=PDF.co, peek, perplexity, pg_aiguide=pg-aiguide, pica, pinata_ipfs, pinecone_developer_vector_database,
plaid, plane_project_management, playwright_browser_automation, plus_ai=Plus AI, polar_sh_production=Polar.sh,
polar_sh_sandbox=Polar.sh Sandbox, polardb_x=PolarDB-X, portone_mcp_server=PortOne, postman, powerdrill, prisma,
proofly_deepfake_detection, pubnub=PubNub, pulumi, pulumi_infrastructure_as_code, pure_md=pure.md,
put_io=put.io, qasphere=QA Sphere, quickchat, mcp_server_rag_web_browser=RAG Web Browser,
rasdaman_mcp_server=Rasdaman, raygun, readwise, recraft_ai=Recraft AI, redpanda_docs, ref_tools, reflag, rember,
replicate, repomix, retool, riza, rootly, rss3=RSS3, runreveal=RunReveal, sanity_cms=Sanity, sauce_labs,
scamshield, scorecard, scrapeless_google_search, scrapezy, scrapi=ScrAPI, se_ranking=SE Ranking, seitrace,
semgrep, semilattice, semrush, sendforsign_mcp_server=Sendforsign, sentry, seo_linkmap=SEO Linkmap,
sequential_thinking, shadcn_io=shadcn.io, shopify_dev, shopify_storefront, sidemail, sideways,
signnow_mcp_server=signNow, similarweb, simplescraper, sinch, singlestore=SingleStore,
sitebay_mcp_server=SiteBay, socket_security, sonatype, stripe, stytch, supabase, svelte, tally,
tatum_blockchain, tavily_search, telnyx_mcp_server=Telnyx, tempo_filler_mcp_server=Tempo Filler,
tencent_cloudbase=Tencent CloudBase, tencent_edgeone_pages=Tencent EdgeOne Pages, tencent_rtc_mcp_server=Tencent
RTC, tenzir, textin_mcp_server=TextIn, theta_health, thinq_connect_mcp_server=ThinQ Connect,
thoughtspot=ThoughtSpot, tigris_storage, tomtom=TomTom, tongxiao_iqs=Tongxiao IQS, trade_it, triple_whale,
tripo_3d, trunk, tyler_forge, unifuncs=UniFuncs, uno_platform, usegrant, vaadin, variflight=VariFlight,
vchart=VChart, vectara, vectorize, visa_acceptance, vision, vizro, vonage_documentation, web_reader, web_search,
webdriverio_mcp_server=WebdriverIO, webforj=webforJ, webscraping_ai=WebScraping.AI, webvizio, windsor,
wishfinity, wordpress_remote=WordPress Remote, xtended, yepcode_mcp_server=YepCode, yingdao_rpa=Yingdao RPA,
yooztech_mcp_mysql=Yooztech MySQL, zilliz_mcp_server=Zilliz, zoomeye_mcp_server=ZoomEye, zread`

/** Services whose own mark lies in `public/mcp-logos/`. */
export const LOGO_FILES: ReadonlySet<string> = new Set(
  `airtable alby algolia alibaba antv argo asana baidu bitbucket bnbchain brave brevo buffer buildkite calendly
chrome circleci clerk clickhouse clickup cloudflare coda confluence contentful databricks datadog deepl
digitalocean dodo dynatrace egnyte elastic elevenlabs expensify figma firebase framer freepik github gitlab
google googlemaps grafana helpscout hootsuite hostinger hubspot huggingface icons8 intercom kagi linear lucid
mailgun mailtrap make mapbox medusa mercado mermaid minimax miro mixpanel mongodb motherduck n8n near neon
netlify newrelic nextjs notion nuxt opentofu optuna paddle pagerduty paypal perplexity plane posthog postman
prisma pulumi render replicate retool sanity sauce semrush sentry shadcn shopify similarweb singlestore
snowflake socket sonatype stripe supabase svelte todoist tomtom trello vaadin visa vonage webdriverio webflow
wix wordpress xero zapier zendesk zilliz zoho`.split(/\s+/),
)

/** Rows that show no picture at all. */
const WITHOUT_LOGO = new Set([
  'bitrix24',
  'dumpling_ai',
  'flight_search',
  'moralis_web3_api',
  'stytch',
  'theta_health',
])

/** The first letter, in a colour that all rows of a service share. */
const monogram = (service: string, name: string): string => {
  // Takes the first letter or digit of any script and skips signs before it: "302.AI BrowserUse"
  // gives "3", "eToro" gives "E". The `u` flag is needed, because without it `\p{L}` would stand
  // for those few characters themselves. A name with neither a letter nor a digit gives an empty
  // text, and the picture then has no sign in it.
  const letter = /[\p{L}\d]/u.exec(name)?.[0].toUpperCase() ?? ''
  // The SVG is its own address, so no file has to be fetched. It must be encoded as a whole, since
  // a raw "#" in an address would begin a fragment and cut the picture off. The letter needs no
  // escaping as markup, because the pattern above lets through only letters and digits. The colour
  // depends on the service alone: `octagon_deep_research_mcp` and `octagon_investment_research`
  // both ask for that of `octagon`.
  return `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><text x="12" y="20.5" text-anchor="middle" font-family="sans-serif" font-size="24" font-weight="700" fill="${avatarColor(service)}">${letter}</text></svg>`,
  )}`
}

/** The row's own mark, else that of the service which its id begins with. */
const mcpLogoFor = (id: string, name = id): string => {
  // Has to come before the search for a picture, or a row such as `stytch`, which has no file,
  // would end up with a monogram. Callers have to take the empty text as "show no picture" and not
  // use it as an address.
  if (!id || WITHOUT_LOGO.has(id)) return ''
  // The service is the part before the first underscore: `alibaba_cloud_supabase` gives `alibaba`,
  // and an id without an underscore is its own service. `split` yields at least one part, so the
  // default only satisfies the type.
  const [service = id] = id.split('_')
  // Tries the whole id, then the service: `google_workspace_developer_tools` isn't in the set, but
  // `google` is. The comparison is exact, including case. A new picture therefore needs its name
  // in `LOGO_FILES` as well as its file in the folder; with the file alone, the row keeps its
  // monogram.
  const file = [id, service].find((known) => LOGO_FILES.has(known))
  // The name matters only to the monogram; a row with a file gets the same address whatever it is
  // called.
  return file ? `/mcp-logos/${file}.svg` : monogram(service, name)
}

/**
 * Rows are parted by a comma with white space behind it, so a line may break after any comma, but
 * a name can't contain a comma followed by a space. A comma with nothing behind it would leave two
 * rows joined as one. `trim` drops the line break at the start of the text, which would otherwise
 * become a space before `attio` and keep that id from being found.
 */
export const mcpDirectory: readonly McpListing[] = ROWS.trim()
  .split(/,\s+/)
  .map((row) => {
    // White space is evened out first, because a long name may run over a line break: "Bitnovo"
    // and "Pay" stand on two lines and become "Bitnovo Pay". Only the first two parts around "="
    // are used, so a name can't contain that sign. The default name applies only to a row without
    // "=", which is why `monday=monday` keeps its small letter, and why a row that ended in "="
    // would have an empty name.
    const [id = '', name = capitalizeWords(id)] = row.replaceAll(/\s+/g, ' ').split('=')
    return {
      id,
      name,
      // A getter, so that loading the module doesn't build a picture address for hundreds of rows
      // of which a screen may show a few. The result isn't kept, so each read works it out again.
      // Copying a listing with a spread reads it once and leaves a plain text in the copy. There
      // is no setter, so assigning to `logo` throws in module code.
      get logo() {
        // Uses the `id` and `name` of the row and not `this`, so the address stays the same if a
        // property of the object is changed later.
        return mcpLogoFor(id, name)
      },
    }
  })

/**
 * Holds the same objects as `mcpDirectory`, not copies. Ids have to be unique: of two rows with
 * one id, the later would be found here, while the list would show both. Being a `Map`, it finds
 * nothing for a word like `constructor`, which a plain object would answer with an inherited
 * member.
 */
const listings = new Map(mcpDirectory.map((listing) => [listing.id, listing]))

/**
 * Takes a missing id as the empty text, which no row has, so the answer is `undefined` just as for
 * an unknown id. Callers have to expect that and bring their own name and picture. The id must
 * match exactly: `github` finds its row, "GitHub" doesn't.
 */
export const findMcpListing = (id: string | null | undefined): McpListing | undefined =>
  listings.get(id ?? '')
