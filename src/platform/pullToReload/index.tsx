import { RefreshControl } from 'react-native';
import type { PullToReload as Pull } from './types';

export const PullToReload: Pull = (props) => <RefreshControl {...props} />;
