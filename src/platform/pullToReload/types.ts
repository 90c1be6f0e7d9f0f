import type { ReactNode } from 'react';
import type { RefreshControlProps } from 'react-native';

/** A list's `refreshControl`: pulling the list down from its top asks for a reload. */
export type PullToReload = (
  props: Pick<RefreshControlProps, 'refreshing' | 'onRefresh' | 'style' | 'children'>,
) => ReactNode;
