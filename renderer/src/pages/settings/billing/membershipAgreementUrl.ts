// The shell opens pages of this portal in the operator's browser.
const ACCOUNT_PORTAL = 'https://account.vantorel.example'

const MEMBERSHIP_AGREEMENT_URL_ZH = `${ACCOUNT_PORTAL}/legal/zh/membership`
const MEMBERSHIP_AGREEMENT_URL_EN = `${ACCOUNT_PORTAL}/legal/en/membership`

export const membershipAgreementUrl = (language: string) =>
  /^zh(-|$)/i.test(language.trim()) ? MEMBERSHIP_AGREEMENT_URL_ZH : MEMBERSHIP_AGREEMENT_URL_EN
