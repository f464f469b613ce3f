/**
 * What the real backend offers and this one does not play yet: it says so with status 501. Building one means taking
 * its line away here and adding its row to a table of routes.
 */
export const NOT_SIMULATED = ['POST /api/runs/local', 'POST /api/storage/migration-plans']
