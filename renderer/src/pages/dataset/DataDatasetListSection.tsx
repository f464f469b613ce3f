/*
 * Draws the dataset list: a header with actions, the notices, and then a grid of cards or an empty
 * state. It keeps no data of its own; what the user does goes out through the handlers, which pass
 * from the section through each card to its row of actions. In a long list the later cards are
 * drawn without their controls at first and get them in a deferred render.
 */
import { Combine, Download, Share2, Trash2, Video } from 'lucide-react'
import { type ReactNode, useDeferredValue } from 'react'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { InlineEditableValue, type InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'
import { EmptyState } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { DataDatasetCardViewModel } from './dataViewModel'

interface DatasetCardHandlers {
  onOpenDataset: (datasetId: string) => void
  /**
   * The result goes back to the inline editor as the outcome of its save.
   */
  onRenameDataset: (datasetId: string, name: string) => Promise<InlineEditSaveResult>
  onDeleteDataset: (datasetId: string) => void
  onTrainDataset: (datasetId: string) => void
  /**
   * Takes the query that the card carries, not the dataset's id as the other handlers do.
   */
  onReRecord: (query: string) => void
  onShareDataset: (datasetId: string) => void
}

interface DataDatasetListSectionProps extends DatasetCardHandlers {
  /** What stands above the cards. */
  notices: ReactNode
  cards: readonly DataDatasetCardViewModel[]
  /** A dataset was made that is not among them yet. */
  isExpectingMore: boolean
  /** A dataset is being renamed. */
  busy: boolean
  canMerge: boolean
  onCollect: () => void
  onImportHf: () => void
  onOpenMerge: () => void
}

/** More than any window shows at once. */
const FIRST_CARDS = 40

export function DataDatasetListSection(props: DataDatasetListSectionProps) {
  // The rest must be just the card handlers: a prop that is added to the section and not named
  // here would be spread into each card.
  const { notices, cards, isExpectingMore, busy, canMerge, onCollect, onImportHf, onOpenMerge, ...handlers } = props
  const t = useT()
  // Of a long list, what is out of sight gets its controls after the first picture.
  const isComplete = useDeferredValue(true, false)
  // The first render has isComplete false, and React then renders once more at low priority with
  // true. Of 100 cards, 40 have their controls at once and 60 get them afterwards. An empty list
  // that still expects a dataset shows an empty grid, so that it is not called empty too early.
  return (
    <>
      <header className="datasets__header">
        <h1 tabIndex={-1}>{t('data.list')}</h1>
        {cards.length > 0 && (
          <Button variant="secondary" icon={<Video aria-hidden />} onClick={onCollect}>
            {t('data.action.collect')}
          </Button>
        )}
        <Button
          variant="secondary"
          icon={<Download aria-hidden />}
          title={t('data.action.hfImportFull')}
          onClick={onImportHf}
        >
          {t('data.action.hfImport')}
        </Button>
        <Button variant="secondary" icon={<Combine aria-hidden />} disabled={!canMerge} onClick={onOpenMerge}>
          {t('data.merge.submit')}
        </Button>
      </header>
      {notices}
      {cards.length === 0 && !isExpectingMore ? (
        <PanelCard className="datasets__empty">
          <EmptyState title={t('data.empty.datasets')} message={t('data.empty.datasetsBody')} />
          <Button variant="primary" icon={<Video aria-hidden />} onClick={onCollect}>
            {t('data.action.collect')}
          </Button>
        </PanelCard>
      ) : (
        <div className="datasets__grid">
          {cards.map((card, place) => (
            <DatasetCard
              key={card.key}
              card={card}
              busy={busy}
              hasControls={isComplete || place < FIRST_CARDS}
              {...handlers}
            />
          ))}
        </div>
      )}
    </>
  )
}

interface DatasetCardProps extends DatasetCardHandlers {
  card: DataDatasetCardViewModel
  busy: boolean
  /**
   * False leaves out the rename field and the row of actions; a card with an id can be opened even
   * so.
   */
  hasControls: boolean
}

function DatasetCard({ card, busy, hasControls, ...on }: DatasetCardProps) {
  const t = useT()
  const { id, name, task, stats, updated, owner, errorText, detailAriaLabel } = card
  // Used by both forms of the card: as plain text where there is no id, and as the content of the
  // button that opens the dataset.
  const facts = (
    <>
      <span className="dataset-card__task clamped" title={task}>
        {task}
      </span>
      <span>{stats}</span>
      {updated && <small>{updated}</small>}
      {owner && <small className="clamped">{owner}</small>}
    </>
  )
  // Stands outside that button, so the message does not become part of the button's name.
  const failure = errorText && (
    <p className="dataset-card__error" role="status">
      {errorText}
    </p>
  )
  // Without an id the handlers have nothing to act on, so the card tells its facts and its failure
  // and offers no action.
  if (!id) {
    return (
      <PanelCard as="article" className="library-card">
        <h2 className="clamped">{name}</h2>
        {failure}
        <div className="library-card__facts dataset-card__facts" aria-disabled>
          {facts}
        </div>
      </PanelCard>
    )
  }
  // A rename under way sets busy for the whole list, so it locks the name of each card and not
  // only of the one being renamed.
  return (
    <PanelCard as="article" className="library-card">
      {hasControls ? (
        <InlineEditableValue
          className="library-card__name"
          value={name}
          display={(text) => (
            <h2 className="clamped" title={text}>
              {text}
            </h2>
          )}
          ariaLabel={t('data.field.datasetName')}
          editLabel={t('data.action.rename')}
          saveLabel={t('common.save')}
          cancelLabel={t('common.cancel')}
          disabled={busy}
          onSave={(next) => on.onRenameDataset(id, next)}
        />
      ) : (
        <h2 className="clamped">{name}</h2>
      )}
      {failure}
      <button type="button" className="library-card__facts dataset-card__facts" onClick={() => on.onOpenDataset(id)}>
        <span className="visually-hidden">{detailAriaLabel}</span>
        {facts}
      </button>
      {hasControls && <DatasetCardActions card={card} {...on} />}
    </PanelCard>
  )
}

/**
 * A corrupted dataset gets a button that opens it where others have the one for training. The
 * remaining actions are the same for both.
 */
function DatasetCardActions({ card, ...on }: DatasetCardHandlers & { card: DataDatasetCardViewModel }) {
  const t = useT()
  const { id } = card
  return (
    // biome-ignore lint/a11y/useSemanticElements: these buttons are no set of fields.
    <div className="dataset-card__actions" role="group" aria-label={t('data.card.actions')}>
      {card.corrupted ? (
        <Button variant="danger" onClick={() => on.onOpenDataset(id)}>
          {t('data.action.corrupted')}
        </Button>
      ) : (
        <Button variant="secondary" onClick={() => on.onTrainDataset(id)}>
          {t('data.action.train')}
        </Button>
      )}
      <IconButton
        icon={<Video aria-hidden />}
        label={t('data.action.reRecord')}
        onClick={() => on.onReRecord(card.reRecordQuery)}
      />
      <ShareButton share={card.share} onClick={() => on.onShareDataset(id)} />
      <IconButton
        icon={<Trash2 aria-hidden />}
        variant="danger"
        label={t('data.action.delete')}
        onClick={() => on.onDeleteDataset(id)}
      />
    </div>
  )
}

/** Its icon stands in a ring that closes as the upload goes on. */
function ShareButton({ share, onClick }: { share: DataDatasetCardViewModel['share']; onClick: () => void }) {
  // An upload under way wins over an earlier success, so a shared dataset that is sent again shows
  // as uploading. The path length of 100 lets a percentage serve as the dash: 40 draws 40 parts
  // and leaves the rest open. While the percentage is null, a fixed arc of 28 is drawn and marked
  // as turning.
  const t = useT()
  const { active, succeeded, percent } = share
  return (
    <IconButton
      className="share-button"
      data-state={active ? 'uploading' : succeeded ? 'shared' : 'idle'}
      label={t('data.action.share')}
      icon={
        <>
          <Share2 aria-hidden />
          {active && (
            <svg className="share-button__ring" data-turning={percent === null} viewBox="0 0 40 40" aria-hidden>
              <circle cx="20" cy="20" r="18" pathLength="100" strokeDasharray={`${percent ?? 28} 100`} />
            </svg>
          )}
        </>
      }
      onClick={onClick}
    />
  )
}
