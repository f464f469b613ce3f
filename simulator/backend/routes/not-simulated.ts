/**
 * What the real backend offers and this one does not play yet: it says so with status 501. Building one means taking
 * its line away here and adding its row to a table of routes.
 */
export const NOT_SIMULATED = [
  'POST /api/account/payment-methods/{pmId}/default',
  'DELETE /api/account/payment-methods/{pmId}',
  'GET /api/account/credits/packages',
  'POST /api/account/credits/topup',
  'GET /api/account/billing/orders',
  'GET /api/account/billing/orders/{orderNo}',
  'POST /api/account/billing/orders/{orderNo}/sync',
  'POST /api/account/billing/orders/{orderNo}/cancel',
  'POST /api/account/billing/orders/{orderNo}/retry-checkout',
  'POST /api/account/billing/orders/{orderNo}/invoice',
  'POST /api/account/billing/orders/{orderNo}/receipt',
  'GET /api/account/billing/consumption-records',
  'GET /api/account/billing/usage',
  'GET /api/account/billing/products',
  'GET /api/account/billing/grants',
  'GET /api/account/billing/invoices',
  'GET /api/account/billing/subscriptions',
  'POST /api/account/billing/subscriptions/{subscriptionId}/cancel',
  'GET /api/account/billing/upgrade-quote',
  'POST /api/account/billing/upgrades',
  'GET /api/account/billing/benefits',
  'GET /api/account/billing/benefits/redemptions/preview',
  'POST /api/account/billing/benefits/redemptions',
  'PUT /api/account/billing/usage-settings',
  'GET /api/account/invoices/{invoiceId}/download',
  'PATCH /api/account/invoice-profile',
  'POST /api/runs/local',
  'POST /api/storage/migration-plans',
]
