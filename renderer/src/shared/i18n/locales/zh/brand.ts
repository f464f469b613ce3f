/**
 * Chinese alt text for the logo and the untranslated brand title.
 */
export const brand = {
  'brand.logoAlt': 'Vantorel 标志',
  'brand.title': 'Vantorel Robotics',
} as const
