import { announcement } from './announcement';
import type { Model } from './models/model';

/** What the user wants done, by name. So far only the tasks: nothing carries them further yet. */
export const Actions = {
  queueTask: announcement<[task: Model]>(),
  queueTasks: announcement<[tasks: readonly Model[]]>(),
};
