/**
 * English name of the product and the alternative text of its logo; neither takes a value.
 */
export const brand = {
  'brand.logoAlt': 'Vantorel logo',
  'brand.title': 'Vantorel Robotics',
} as const
