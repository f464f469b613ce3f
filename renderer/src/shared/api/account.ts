/*
 * Wraps the backend's routes for the account, billing, invoices and preferences. The plain
 * functions pass a path and a body on to the helpers of ./requests. The profile, the preferences
 * and the language reset go through saveOrFind or writeOrFind, which are given a look at the
 * stored state for the case that an answer is lost. The preference writes also check the answer
 * itself, so a promise that resolves means that the backend has confirmed the change. Their keys
 * may come in two spellings, which the maps and languageConfigured bring together.
 */
import { isRecord, type JsonObject } from './apiError'
import type { RegionCurrency } from './region'
import { get, patch, path, post, put, queryString, remove, SOON, unconfirmedError } from './requests'
import { saveOrFind, writeOrFind } from './writeOrFind'

export const getAccount = () => get('/api/account', SOON)
export const getWelcomeBenefit = () => get('/api/account/welcome-benefit')
export const claimWelcomeBenefit = (currency: RegionCurrency) =>
  post('/api/account/welcome-benefit/claim', { currency })
/**
 * The look takes the profile out of the whole account, because that is what getAccount reads; an
 * account that is no record makes it yield false.
 */
export const updateAccountProfile = (profile: JsonObject) =>
  saveOrFind(
    profile,
    () => patch('/api/account/profile', profile),
    async () => {
      const account = await getAccount()
      return isRecord(account) && account.profile
    },
  )
export const changePassword = (oldPassword: string, newPassword: string) =>
  post('/api/account/password', { old_password: oldPassword, new_password: newPassword })
export const setDefaultPaymentMethod = (paymentMethodId: string) =>
  post(path`/api/account/payment-methods/${paymentMethodId}/default`)
export const deletePaymentMethod = (paymentMethodId: string) =>
  remove(path`/api/account/payment-methods/${paymentMethodId}`)
export const getCreditPackages = () => get('/api/account/credits/packages')
export const topupCredits = (order: JsonObject) => post('/api/account/credits/topup', order)

export const getBillingWallet = () => get('/api/account/billing/wallet', SOON)
export const getBillingOrders = (filter: JsonObject = {}) => get(`/api/account/billing/orders${queryString(filter)}`)
export const getBillingOrder = (orderNo: string) => get(path`/api/account/billing/orders/${orderNo}`)
export const syncBillingOrder = (orderNo: string) => post(path`/api/account/billing/orders/${orderNo}/sync`, {}, SOON)
export const cancelBillingOrder = (orderNo: string) => post(path`/api/account/billing/orders/${orderNo}/cancel`)
export const retryBillingCheckout = (orderNo: string) =>
  post(path`/api/account/billing/orders/${orderNo}/retry-checkout`)
export const createBillingOrderInvoice = (orderNo: string) => post(path`/api/account/billing/orders/${orderNo}/invoice`)
export const createBillingOrderReceipt = (orderNo: string) => post(path`/api/account/billing/orders/${orderNo}/receipt`)
export const getBillingConsumptionRecords = (filter: JsonObject = {}) =>
  get(`/api/account/billing/consumption-records${queryString(filter)}`)
export const getBillingUsage = () => get('/api/account/billing/usage')
export const getBillingProducts = ({ locale }: { locale?: string } = {}) =>
  get(`/api/account/billing/products${queryString({ locale })}`)
export const getBillingGrants = () => get('/api/account/billing/grants')
export const getBillingInvoices = () => get('/api/account/billing/invoices')
export const getBillingSubscriptions = () => get('/api/account/billing/subscriptions')
export const cancelBillingSubscription = (subscriptionId: string, cancellation: JsonObject) =>
  post(path`/api/account/billing/subscriptions/${subscriptionId}/cancel`, cancellation)
export const getBillingUpgradeQuote = (productKey: string) =>
  get(`/api/account/billing/upgrade-quote${queryString({ product_key: productKey })}`)
export const createBillingUpgrade = (upgrade: JsonObject) => post('/api/account/billing/upgrades', upgrade)
export const getBillingBenefits = () => get('/api/account/billing/benefits')
export const previewBillingRedemption = (code: string) =>
  get(`/api/account/billing/benefits/redemptions/preview${queryString({ code })}`)
export const redeemBillingBenefit = (redemption: JsonObject) =>
  post('/api/account/billing/benefits/redemptions', redemption)
export const updateBillingUsageSettings = (settings: JsonObject) => put('/api/account/billing/usage-settings', settings)
/** Reads the address of the document; `downloadUrl` then fetches it. */
export const downloadInvoice = (invoiceId: string) => get(path`/api/account/invoices/${invoiceId}/download`)
export const updateInvoiceProfile = (profile: JsonObject) => patch('/api/account/invoice-profile', profile)

/** The second spelling under which the backend may send a preference. */
const preferenceAliasKeys: Readonly<Record<string, string>> = {
  auto_download_cloud_assets: 'autoDownloadCloudAssets',
  training_hardware_id: 'trainingHardwareId',
  run_hardware_id: 'runHardwareId',
  collection_sampling_defaults_version: 'collectionSamplingDefaultsVersion',
  collection_sampling_robot_family: 'collectionSamplingRobotFamily',
  cloud_environment: 'cloudEnvironment',
}
/**
 * The same pairs turned round, so that a key sent as trainingHardwareId leads back to
 * training_hardware_id. Derived from the map above, so a new preference needs its pair entered
 * once.
 */
const preferenceCanonicalKeys: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(preferenceAliasKeys).map(([key, alias]) => [alias, key]),
)

export const getPreferences = () => get('/api/preferences', SOON)

/** Fails unless the answer, or when that was lost a look, shows every value that was sent. */
export async function updatePreferences(changes: JsonObject): Promise<unknown> {
  const answer = await writeOrFind(
    () => patch('/api/preferences', changes, SOON),
    async () => {
      // Checked inside the look as well: stored values that differ from the sent ones make the
      // look throw instead of passing for the lost write.
      const preferences = await getPreferences()
      checkSaved(preferences, changes)
      return preferences
    },
  )
  // An answer that came straight from the patch has not been checked yet; one from the look merely
  // passes a second time.
  checkSaved(answer, changes)
  return answer
}

/**
 * Throws at the first sent value that the answer does not show. Object.is compares by identity, so
 * strings, numbers, booleans and null can match, while an object or array never equals its parsed
 * copy; callers have to send plain values. An answer that is no record counts as an empty one.
 */
function checkSaved(answer: unknown, changes: JsonObject): void {
  const saved = isRecord(answer) ? answer : {}
  const unconfirmed = (subject: string, field: string) =>
    unconfirmedError('/api/preferences', `Backend did not confirm the ${subject}.`, answer, {
      path: '/api/preferences',
      field,
      reason: 'preference_not_confirmed',
    })
  for (const [sentKey, sentValue] of Object.entries(changes)) {
    // Both run_hardware_id and runHardwareId give the key run_hardware_id, and that spelling is
    // looked up first. The camel case one is read only if the first is absent; a first spelling
    // present with null counts as present, because `in` asks for the key and not for its value. A
    // key without an alias is looked up as it is.
    const key = preferenceCanonicalKeys[sentKey] ?? sentKey
    const savedValue = key in saved ? saved[key] : saved[preferenceAliasKeys[key] ?? key]
    if (!Object.is(savedValue, sentValue)) throw unconfirmed('preference update', key)
  }
  // A matching language alone is not taken as confirmation; the flag has to be true too.
  if ('language' in changes && languageConfigured(saved) !== true) {
    throw unconfirmed('language preference', 'language_configured')
  }
}

/**
 * Removes the stored language and resolves only with an answer whose configured flag is false. If
 * the look finds the flag true or absent it returns undefined, so preferences that still hold a
 * language do not pass for a reset.
 */
export async function resetLanguagePreference(): Promise<unknown> {
  const answer = await writeOrFind(
    () => remove('/api/preferences/language'),
    async () => {
      const preferences = await getPreferences()
      return isRecord(preferences) && languageConfigured(preferences) === false ? preferences : undefined
    },
  )
  if (isRecord(answer) && languageConfigured(answer) === false) return answer
  throw unconfirmedError('/api/preferences/language', 'Backend did not confirm the language reset.', answer, {
    path: '/api/preferences/language',
    field: 'language_configured',
    reason: 'reset_not_confirmed',
  })
}

/**
 * With ?? a false in the first spelling counts as an answer and does not fall through to the
 * second, as it would with ||. The result stays unknown because the callers compare strictly with
 * true or false; a text such as "false" confirms nothing.
 */
function languageConfigured(preferences: JsonObject): unknown {
  return preferences.language_configured ?? preferences.languageConfigured
}
