/** What a file of the tree, a file chip or a picture carries while it is dragged: its path. */
export const DRAG_PATH_TYPE = 'text/x-varnolt-path';
/** What a project carries while it is dragged to another place in the list. */
export const PROJECT_DRAG_TYPE = 'text/x-varnolt-project';
/** What a plan carries while it is dragged to another window: its id. */
export const PLAN_DRAG_TYPE = 'text/x-varnolt-plan';
/** What a folder of the tree carries: its path. */
export const DRAG_DIR_TYPE = 'text/x-varnolt-dir';
