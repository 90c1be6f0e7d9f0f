import { useState } from 'react';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { AddressSearch, type AddressSearchProps } from './ui/AddressSearch';

interface Props extends AddressSearchProps {
  visible: boolean;
  /** Renders without a modal, for callers that are a modal themselves. */
  inline?: boolean;
}

/** Turns a few typed words into a street address. Forgets them when it closes. */
export function AddressSearchModal({ visible, inline, ...props }: Props) {
  useLanguage();
  const [detailsFailed, setDetailsFailed] = useState(false);
  const [hasSlidIn, setSlidIn] = useState(false);
  if (hasSlidIn && !visible) setSlidIn(false);
  const search = visible ? (
    <AddressSearch
      {...props}
      isInFront={!!inline || hasSlidIn}
      detailsFailed={detailsFailed}
      onDetailsFailed={setDetailsFailed}
    />
  ) : null;
  if (inline) return search;
  return (
    <ModalLayer
      transparent
      visible={visible}
      animationType="slide"
      aria-label={t('addressSearch.title')}
      onShow={() => setSlidIn(true)}
      onRequestClose={props.onClose}
    >
      {search}
    </ModalLayer>
  );
}
