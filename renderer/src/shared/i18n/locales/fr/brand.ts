/**
 * French counterpart of the English brand texts, with the same two keys.
 */
export const brand = {
  'brand.logoAlt': 'Logo Vantorel',
  'brand.title': 'Robotique Vantorel',
} as const
