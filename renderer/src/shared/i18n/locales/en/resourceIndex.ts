/**
 * English texts for the indexing of historical data; `progress` is a plain word without a
 * placeholder, so a number passed to it would not appear.
 */
export const resourceIndex = {
  'resourceIndex.bootstrap.completed': 'Historical data indexing completed',
  'resourceIndex.bootstrap.hint': 'Keep the app open. The page will recover automatically when indexing finishes.',
  'resourceIndex.bootstrap.progress': 'Processing',
  'resourceIndex.bootstrap.stage': 'Build local index',
  'resourceIndex.bootstrap.title': 'Indexing historical data',
} as const
