import { ledgerPrice } from './cloud-gpus'

type Language = 'en' | 'zh' | 'ja' | 'fr'
type Texts = Record<Language, string>

export interface Product {
  key: string
  type: 'grant' | 'subscription'
  name: Texts
  contents: Texts
  /** As the product shows them. */
  credits: number
  /** In hundredths. */
  yuan: number
  dollars: number
  bonus: number
  recommended: boolean
  /** Whoever buys it says when the credits expire. */
  asksForExpiry: boolean
}

const CONTENTS: Texts = {
  en: 'Credits for cloud training and cloud runs (simulated)',
  zh: '用于云端训练和云端运行的积分（模拟）',
  ja: 'クラウド学習とクラウド実行に使えるクレジット（シミュレーション）',
  fr: "Crédits pour l'entraînement et l'exécution dans le cloud (simulés)",
}

const usual = { type: 'grant', contents: CONTENTS, bonus: 0, recommended: false, asksForExpiry: false } as const

export const PRODUCTS: readonly Product[] = [
  {
    ...usual,
    key: 'credits_starter',
    name: { en: 'Starter', zh: '入门包', ja: 'スターター', fr: 'Découverte' },
    credits: 1000,
    yuan: 1000,
    dollars: 149,
  },
  {
    ...usual,
    key: 'credits_workshop',
    name: { en: 'Workshop', zh: '工坊包', ja: 'ワークショップ', fr: 'Atelier' },
    credits: 5500,
    yuan: 5000,
    dollars: 699,
    bonus: 0.1,
    recommended: true,
  },
  {
    ...usual,
    key: 'credits_laboratory',
    name: { en: 'Laboratory', zh: '实验室包', ja: 'ラボ', fr: 'Laboratoire' },
    credits: 24_000,
    yuan: 20_000,
    dollars: 2799,
    bonus: 0.2,
  },
  {
    ...usual,
    key: 'credits_event',
    name: { en: 'Event', zh: '活动包', ja: 'イベント', fr: 'Événement' },
    credits: 3000,
    yuan: 2500,
    dollars: 349,
    bonus: 0.2,
    asksForExpiry: true,
  },
  {
    ...usual,
    key: 'plan_monthly',
    type: 'subscription',
    name: { en: 'Monthly plan', zh: '月度方案', ja: '月額プラン', fr: 'Forfait mensuel' },
    credits: 10_000,
    yuan: 8800,
    dollars: 1199,
  },
]

export const findProduct = (key: string) => PRODUCTS.find((product) => product.key === key)

export const textIn = (texts: Texts, language: string) => texts[language as Language] ?? texts.en

export function productRecord(product: Product, language: string) {
  const name = textIn(product.name, language)
  return {
    product_key: product.key,
    product_type: product.type,
    status: 'active',
    enabled: true,
    grant_expires_mode: product.asksForExpiry ? 'request' : 'never',
    display_name: name,
    description: JSON.stringify({
      name,
      service_content: [textIn(product.contents, language)],
      ...(product.bonus > 0 && { discount_ratio: product.bonus }),
    }),
    credits: ledgerPrice(product.credits),
    amount_minor: product.yuan,
    amount_usd_minor: product.dollars,
    currency: 'CNY',
    recommended: product.recommended,
  }
}
