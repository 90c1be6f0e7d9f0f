import type { WebPage as WebPageType } from './types';

export const WebPage: WebPageType = ({ url, mayOpen, onFail }) => {
  // Not imported at the start: in a build without the package's native part, that would end the app.
  const { WebView } = require('react-native-webview') as typeof import('react-native-webview');
  return (
    <WebView
      startInLoadingState
      source={{ uri: url }}
      originWhitelist={['https://*']}
      mixedContentMode="never"
      thirdPartyCookiesEnabled={false}
      onShouldStartLoadWithRequest={(request) => mayOpen(request.url)}
      onError={onFail}
      onHttpError={onFail}
    />
  );
};
