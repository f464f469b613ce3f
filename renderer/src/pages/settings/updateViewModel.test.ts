/*
 * Checks how the raw reports of the release channel and the desktop channel become status text,
 * enabled buttons, progress and sizes. Each case names only the fields it needs; the rest is
 * filled with empty objects before buildUpdateViewModel runs. Texts are compared as the operator
 * reads them, so the language is fixed to English before any case runs.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { buildUpdateViewModel, settingsUpdateByteSize, type UpdateChannels } from './updateViewModel'

setLanguage('en')

/**
 * With every ability on, a button that stays disabled in a case is disabled by what the channels
 * report and not by the shell.
 */
const ABLE = { checkProduct: true, downloadProduct: true, applyProduct: true, rollBackProduct: true, applyShell: true }

test.each([
  { product: { status: 'idle' }, status: 'Idle', can: [] },
  { product: { status: 'surprise' }, status: 'Not checked', can: [] },
  { product: { checked: true }, status: 'Up to date', can: [] },
  // Only the channel of the releases can say so.
  { shellOffer: { checked: true, available: false }, status: 'Not checked', can: [] },
  { product: { checked: true, update_phase: 'failed', error: 'The channel answered 404.' }, status: 'Error', can: [] },
  {
    product: { checked: true, update_available: true, product_version: '2.0', update_phase: 'failed' },
    status: 'New version 2.0 is available',
    can: ['download'],
  },
  {
    product: { checked: true, update_available: true, product_version: '2.0' },
    status: 'New version 2.0 is available',
    can: ['download'],
  },
  { product: { update_available: true, actions: { can_download: false } }, status: 'Update available', can: [] },
  { product: { update_available: true, update_phase: 'verifying' }, status: 'Downloading', can: [] },
  // What only waits for a restart is never "up to date".
  {
    product: { checked: true, staged: true, product_version: '2.0' },
    status: '2.0 is downloaded and ready to install after restart',
    can: ['apply'],
  },
  {
    product: { checked: true, staged: true, update_available: true, installer_required: true },
    status: 'Full app installation required',
    can: [],
  },
  {
    product: { staged: true, product_version: '2.0' },
    shellOffer: { available: true, version: '3.0' },
    status: 'New version 3.0 is available',
    can: ['download'],
  },
  {
    product: { checked: true },
    shellStatus: { update_pending: true, pending_version: '3.0' },
    status: '3.0 is downloaded and ready to install after restart',
    can: ['apply'],
  },
])('$status', ({ status, can, ...channels }) => {
  // The case is spread last, so its own channels replace the empty ones.
  const update = buildUpdateViewModel(
    { product: {}, shellOffer: {}, shellStatus: {}, ...channels } as UpdateChannels,
    ABLE,
    t,
  )
  expect(update.status).toBe(status)
  // Each disabled button yields false and is filtered out, so can holds the enabled ones, download
  // before apply.
  expect([!update.downloadDisabled && 'download', !update.applyDisabled && 'apply'].filter(Boolean)).toEqual(can)
})

// The percentage is clamped but not rounded, while its label is rounded: 49.5 stays 49.5 beside
// "50%", and 104.6 becomes 100. Byte counts that are missing read as "0 B".
test.each([
  { shellStatus: { downloading: true, download_percent: null }, progress: { percent: null, label: 'Downloading' } },
  {
    shellStatus: { downloading: true, download_percent: 104.6, download_bytes_done: 1536, download_bytes_total: 2048 },
    progress: { percent: 100, label: '100% · 1.50 KB / 2.00 KB' },
  },
  { product: { update_phase: 'downloading' }, progress: { percent: null, label: 'Downloading' } },
  { product: { update_phase: 'expanding' }, progress: { percent: null, label: 'Preparing update' } },
  {
    product: { update_phase: 'downloading', progress: { percent: 49.5 } },
    progress: { percent: 49.5, label: '50% · 0 B / 0 B' },
  },
  { product: { update_phase: 'staged' }, progress: null },
])('progress $progress.label', ({ progress, ...channels }) => {
  const update = buildUpdateViewModel(
    { product: {}, shellOffer: {}, shellStatus: {}, ...channels } as UpdateChannels,
    ABLE,
    t,
  )
  expect(update.progress).toEqual(progress)
})

test('sizes keep three figures', () => {
  // The edges: a negative size counts as nothing, 1023 is the last whole number shown in bytes,
  // and 5000 GB stays in GB because there is no larger unit.
  const sizes = [-1, 1023, 10 * 1024 ** 2, 150 * 1024 ** 2, 5000 * 1024 ** 3]
  expect(sizes.map(settingsUpdateByteSize)).toEqual(['0 B', '1023 B', '10.0 MB', '150 MB', '5000 GB'])
})
