/*
 * Combines the account record, the package catalog and the billing details into everything that
 * the billing page shows. Raw lists are normalized first, then the page's texts, cards, rows and
 * flags are derived from them together with the sign-in state. The result holds the view model,
 * the normalized sources and two feature flags, so callers need not parse the records again. Time,
 * translation and date formatting come in as inputs, and no state is kept between calls.
 */
import type { RegionCurrency } from '../../../shared/api/region'
import { signedNumber } from '../../../shared/credits'
import type { Translator } from '../../../shared/i18n'
import type { JsonObject } from '../../../shared/records/record'
import {
  accountArray,
  accountCapabilityEnabled,
  accountField,
  accountNumber,
  accountObject,
  settingsListItems,
  str,
} from '../../../shared/records/settingsRecord'
import type { SettingsAccount } from '../data/settingsAccount'
import type { SettingsParts } from '../data/useSettingsParts'
import { formatCredits, formatHours, formatSignedCredits } from './billingAmounts'
import { buildBillingDetailRows } from './billingOrderRows'
import { normalizePaymentOption, packagePriceForPaymentOptions } from './billingPayment'
import { type BillingProduct, normalizeBillingProduct } from './billingProduct'
import { buildBillingUsageDetailRows, creditsExpiryHint } from './billingUsage'
import {
  type CreditPackage,
  creditPackageDescription,
  creditPackageName,
  hasPositiveRegionPrice,
  normalizeCreditPackage,
} from './creditPackage'
import type { BillingDetails, BillingList } from './useBillingDetails'

interface Inputs {
  account: SettingsAccount
  packages: Pick<SettingsParts['creditPackages'], 'value' | 'loading' | 'missing'>
  details: BillingDetails
  busy: boolean
  regionCurrency: RegionCurrency
  nowMs: number
  translate: Translator
  formatDateTime: (value: unknown) => string
}

/**
 * Derived from the builder's return value, so a field added or removed there changes these types
 * too.
 */
export type SettingsBilling = ReturnType<typeof buildSettingsBillingViewModel>
export type SettingsBillingViewModel = SettingsBilling['viewModel']

export function buildSettingsBillingViewModel(inputs: Inputs) {
  const { account, packages, details, busy, regionCurrency, nowMs, translate: t, formatDateTime } = inputs
  const { record, accountAvailable, cloudSignedIn, cloudAuthAvailable } = account
  const capabilities = accountObject(record, 'capabilities', 'capabilities')
  // All three must hold: a readable account, a cloud session and the capability, which counts as
  // off when it is not stated. The same flag makes the cards read-only.
  const creditTopupAvailable =
    accountAvailable && cloudSignedIn && accountCapabilityEnabled(capabilities, 'creditTopup', 'credit_topup', false)
  const hostedCheckout = str(accountField(record, 'billingProvider', 'billing_provider'), '') === 'billing_bff'
  // Read with its sign, because a balance below zero has a text of its own in balanceText.
  const balance = signedNumber(accountField(record, 'creditsRemaining', 'credits_remaining'))
  // Entries that their normalizer turns down come back as null and are dropped here. Packages with
  // a free amount stay in this list, although they get no card.
  const sources = {
    creditPackages: settingsListItems({ creditPackages: packages.value }, 'creditPackages')
      .map(normalizeCreditPackage)
      .filter(isPresent),
    paymentOptions: accountArray(record, 'paymentOptions', 'payment_options')
      .map((option) => normalizePaymentOption(option, t))
      .filter(isPresent),
    paymentMethods: accountArray(record, 'paymentMethods', 'payment_methods') as JsonObject[],
    products: details.products.rows.map(normalizeBillingProduct).filter(isPresent),
  }
  // Shown only to someone signed in; for others the access notice explains the state.
  const accountFailure = cloudSignedIn && account.unconfirmed ? t('errors.code.1201') : ''
  const { accessTitle, accessNotice } = accessTexts(account, t)
  // The last argument keeps the account's own summary out of use when billing is hosted or when
  // the account could not be read.
  const usage = usageRecords(record, details, hostedCheckout || !accountAvailable)
  // While a list is loading, its absence is not yet a failure, so the loading text replaces the
  // given one and the flag stays off.
  const missing = (text: string, { loading }: Pick<BillingList, 'loading'>) => ({
    text: loading ? t('common.loading') : text,
    failed: !loading,
  })
  // A regional amount of zero removes the card, but a missing amount does not: in the USD region,
  // amountUsdMinor of 0 is left out and null is kept, priced from the other fields.
  const sold = sources.creditPackages.filter(
    (offer) => !offer.customAmountMode && hasPositiveRegionPrice(offer, regionCurrency),
  )

  // Closes over the normalized options and the top-up flag. A card is disabled while the page is
  // busy, but it is read-only only when top-up is unavailable.
  function packageCard(offer: CreditPackage) {
    return {
      id: offer.id,
      recommended: offer.recommended,
      name: creditPackageName(offer),
      price: packagePriceForPaymentOptions(offer, sources.paymentOptions, t, regionCurrency),
      credits: formatCredits(offer.credits, t),
      discount: offer.discountPercent === null ? t('common.unknown') : `${offer.discountPercent}%`,
      service: creditPackageDescription(offer, t),
      readOnly: !creditTopupAvailable,
      actionDisabled: !creditTopupAvailable || busy,
    }
  }

  // Several texts here depend on order. The read-only reason prefers the access notice, then the
  // account failure, then the general notice, and stays empty while the account is pending. The
  // balance is blank during that time too, so that no figure appears before the account is known.
  const viewModel = {
    busy,
    accessTitle,
    accessNotice,
    showLoginAction: cloudAuthAvailable && !cloudSignedIn,
    /** Why nothing can be bought; empty when it can, or may soon. */
    readOnlyReason:
      creditTopupAvailable || account.pending
        ? ''
        : accessNotice || accountFailure || t('settings.billing.providerUnavailableNotice'),
    manage: {
      creditsLoading: account.pending,
      creditsFailure: accountFailure,
      creditsValue: account.pending ? '' : balanceText(balance, accountAvailable, t),
      creditsExpiryHint: creditsExpiryHint(balance, details.grants.rows, nowMs, t),
      packages: sold.map(packageCard),
      packagesEmpty:
        packages.missing || packages.loading
          ? missing(t('settings.checkout.catalogUnavailable'), packages)
          : { text: t('settings.unavailable.packages'), failed: false },
      /** It says that credits never expire, which is not true of all that is sold. */
      packagesHint:
        sold.length === 0 || !details.products.available || sold.some(({ id }) => asksForExpiry(sources.products, id))
          ? ''
          : t('settings.packages.hint'),
      usageMeta: t('settings.billing.usageMeta', {
        credits: formatCredits(accountNumber(record, 'creditsUsed', 'credits_used'), t),
        hours: formatHours(accountNumber(record, 'totalHours', 'total_hours'), t),
      }),
      usageDetailRows: buildBillingUsageDetailRows(usage.records, t, formatDateTime, usage),
      usageEmpty: usage.available
        ? { text: t('settings.billing.empty.usage'), failed: false }
        : missing(t('settings.billing.usageUnavailable'), usage),
    },
    history: {
      orders: buildBillingDetailRows(details.orders.rows, t, formatDateTime),
      ordersAvailable: details.orders.available,
      ordersUnavailable: missing(t('settings.orders.unavailable'), details.orders),
    },
    /** Only billing itself can accept a code; empty while it can, or may soon. */
    redeemFailure:
      cloudSignedIn && !details.benefits.loading && !details.benefits.available ? t('errors.code.1201') : '',
    redeemDisabled: !details.benefits.available || !cloudSignedIn,
  }
  return { viewModel, sources, features: { creditTopupAvailable, hostedCheckout } }
}

/**
 * A package and its product are matched by id against product key. The mode was lowercased when
 * the product was normalized, so a plain comparison is enough.
 */
const asksForExpiry = (products: BillingProduct[], packageId: string) =>
  products.some(({ productKey, grantExpiresMode }) => productKey === packageId && grantExpiresMode === 'request')

/**
 * A type guard rather than a bare test, so that filtering also removes null from the element type.
 */
const isPresent = <Value>(value: Value | null): value is Value => value !== null

function accessTexts({ sessionAwaited, cloudAuthAvailable, cloudSignedIn }: SettingsAccount, t: Translator) {
  // Comes first because nothing can be said about sign-in until the session is known; otherwise a
  // login request could show too early.
  if (sessionAwaited) return { accessTitle: '', accessNotice: '' }
  if (!cloudAuthAvailable) {
    return {
      accessTitle: t('settings.billing.authUnavailableTitle'),
      accessNotice: t('settings.billing.authUnavailableNotice'),
    }
  }
  // The title is returned even when signed in; the empty notice is what tells that access is not
  // blocked.
  return {
    accessTitle: t('settings.billing.loginRequiredTitle'),
    accessNotice: cloudSignedIn ? '' : t('settings.billing.loginRequiredNotice'),
  }
}

/** A new account has no balance yet. One that could not be read must not look empty. */
function balanceText(balance: number | null, accountAvailable: boolean, t: Translator): string {
  // Must precede the formatting below, where a null balance becomes 0: only for a readable account
  // does null mean an empty one.
  if (!accountAvailable) return t('common.unknown')
  return balance !== null && balance < 0 ? formatSignedCredits(balance, '-', t) : formatCredits(balance ?? 0, t)
}

/** What the operator has used: each piece of work where billing keeps a journal, else sums. */
function usageRecords(account: JsonObject, { usage, consumptionRecords }: BillingDetails, hosted: boolean) {
  const { rows, available, loading } = consumptionRecords
  // A journal that is still loading is chosen as well, so the page waits for it instead of showing
  // sums that would then be replaced. Its records are single pieces of work, hence not aggregated.
  if (hosted && (available || loading)) return { records: rows, aggregated: false, available, loading }
  const summary = hosted ? [] : (accountArray(account, 'computeUsage', 'compute_usage') as JsonObject[])
  // The usage list wins over the account's summary whenever it is available, even if it has no
  // rows. The journal's availability can count here only when billing is not hosted, as the hosted
  // case has returned above; an empty list then reads as no usage rather than as a failure.
  return {
    records: usage.available ? usage.rows : summary,
    aggregated: true,
    available: usage.available || available || summary.length > 0,
    loading: usage.loading,
  }
}
