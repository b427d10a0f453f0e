/**
 * The library for the hub, which loads modules by `require`. For that the library has files of another
 * form: named there directly, packages would get a second copy that knows nothing of ours.
 */
export * from 'rxjs';
