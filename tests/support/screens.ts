import 'fake-indexeddb/auto'; // where the app keeps its session
import { configure } from '@testing-library/react';
import './patience.ts';

// Screens wait for a real backend, which a busy machine slows down.
configure({ asyncUtilTimeout: 30_000 });
