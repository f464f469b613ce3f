/**
 * Japanese brand strings: the logo's alternative text keeps Latin letters, while the title is in
 * katakana.
 */
export const brand = {
  'brand.logoAlt': 'Vantorel のロゴ',
  'brand.title': 'ヴァントレル ロボティクス',
} as const
