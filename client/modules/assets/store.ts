/*
 * Builds the store for assets and for their operations and deprecations, two kinds of entries that
 * live below the path of an asset. One helper makes the same five actions for either kind, and the
 * store offers them under separate names. A change to an entry is followed by a reload of its
 * asset. For lists and forms, entryActions picks the names of one kind and binds them to an asset.
 */
import type { Asset, AssetDeprecation, AssetOperation } from '@server/modules/assets/record'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, type CollectionTools } from '@/core/store'

export const useAssetsStore = appStore(
  'ams-assets',
  'modules/ams',
  {
    assets: collection<Asset>(),
    asset_operations: collection<AssetOperation>({ path: '/assets/{asset_id}/operations' }),
    asset_deprecations: collection<AssetDeprecation>({ path: '/assets/{asset_id}/deprecations' }),
  },
  ({ assets, asset_operations, asset_deprecations }) => {
    /** An entry changes the state and value of its asset, so the asset's row is loaded again. */
    const followed = async <T>(asset: Id, change: Promise<T>) => {
      // If the change fails, the error leaves from here and the asset is not loaded again.
      const result = await change
      // A failed reload is ignored, because the entry is already saved by then and an error would
      // make the change look failed.
      await assets.get(asset, {}, { forceFetch: true, crudUpdate: true }).catch(() => {})
      return result
    }
    // The asset id fills the gap in the path, so the operations of asset 5 are at
    // /assets/5/operations. Only storing, updating and removing go through followed, since reading
    // changes nothing on the asset.
    const actionsOn = <Row extends AnyRecord>(entries: CollectionTools<Row>) => ({
      fetch: async (asset: Id, params?: AnyRecord) => entries.under(asset).fetch(params),
      get: async (asset: Id, id?: Id | null) => entries.under(asset).get(id, {}, { forceFetch: true }),
      store: async (asset: Id, entry: AnyRecord) => followed(asset, entries.under(asset).store(entry)),
      update: async (asset: Id, entry: AnyRecord) => followed(asset, entries.under(asset).update(entry)),
      remove: async (asset: Id, id: Id) => followed(asset, entries.under(asset).destroy(id, true)),
    })
    const [operations, deprecations] = [actionsOn(asset_operations), actionsOn(asset_deprecations)]
    return {
      fetchAssetOperations: operations.fetch,
      getAssetOperation: operations.get,
      storeAssetOperation: operations.store,
      updateAssetOperation: operations.update,
      deleteAssetOperation: operations.remove,
      fetchAssetDeprecations: deprecations.fetch,
      getAssetDeprecation: deprecations.get,
      storeAssetDeprecation: deprecations.store,
      updateAssetDeprecation: deprecations.update,
      deleteAssetDeprecation: deprecations.remove,
    }
  },
)

export type EntryKind = 'asset_operations' | 'asset_deprecations'

/** The actions for the entries of one asset, in the form that lists and forms need. */
export const entryActions = (kind: EntryKind, asset: () => Id) => {
  const store = useAssetsStore()
  // The names of the actions are put together from this one: AssetOperation leads to
  // fetchAssetOperations and getAssetOperation. New or renamed actions in the store have to keep
  // this pattern.
  const name = kind === 'asset_operations' ? 'AssetOperation' : 'AssetDeprecation'
  // The asset is a function and is asked at each action, so the same object goes on working when
  // its owner turns to another asset.
  return {
    fetch: (params?: AnyRecord) => store[`fetch${name}s`](asset(), params),
    get: (id?: Id | null): Promise<AssetOperation | AssetDeprecation> => store[`get${name}`](asset(), id),
    create: (entry: AnyRecord) => store[`store${name}`](asset(), entry),
    update: (entry: AnyRecord) => store[`update${name}`](asset(), entry),
    destroy: (id: Id) => store[`delete${name}`](asset(), id),
  }
}
