import { configure } from '@testing-library/react-native';

// A slow or busy machine shall fail no test.
configure({ asyncUtilTimeout: 30_000 });
