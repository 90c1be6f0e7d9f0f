import { CommonActions, StackActions } from '@react-navigation/native';
import type { Screens } from '@/platform/backButton/types';
import { pathOf } from './pageAddress';
import { navigationRef } from './ref';

/** The open screens, for the browser's back button. */
export const screenStack: Screens = {
  open: () => (navigationRef.isReady() && navigationRef.getRootState()?.routes) || [],
  close: (count) => navigationRef.dispatch(StackActions.pop(count)),
  reopen: (closed) =>
    navigationRef.dispatch((state) => {
      const routes = [...state.routes, ...closed];
      return CommonActions.reset({ ...state, routes, index: routes.length - 1 });
    }),
  pathOf,
  onChange: (listener) => navigationRef.addListener('state', listener),
};
