import { checkCode, printTotals } from '../checks.ts';
import type { Command } from './main.ts';

const check: Command = async () => printTotals(await Promise.all(checkCode()));
export default check;
