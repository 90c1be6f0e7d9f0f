export const DebugLogStore = {
  append(_entry: object): void {},
  getAll: async (_days?: number): Promise<string> => '',
};
