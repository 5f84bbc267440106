/*
 * Offers the download source of the plugin market as a choice between two regions. The chosen one
 * lives in the market's store: it is read from the service on mounting and changed through the
 * store, and this code keeps no copy.
 */
import {computed, onMounted, ref} from "vue"
import type {ServiceRegion} from "../../../packages/core/channels/region"
import {showMessage} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {pluginMarketApi} from "../../services"
import {usePluginMarketStore} from "../../stores"

/** Which of the maker's servers the application asks, and how the user chooses others. */
export function useServiceRegion(onUnreadable: (error: unknown) => void) {
  const market = usePluginMarketStore()
  const isChanging = ref(false)
  // A running refresh or download also blocks the choice, so the source doesn't change in the
  // middle of it.
  const isBusy = computed(() => isChanging.value || market.refreshing || market.downloading)
  const region = computed(() => market.downloadSource)
  const regions = computed((): {value: ServiceRegion; label: string}[] => [
    {value: "github", label: t("ui.network_environment_global")},
    {value: "china", label: t("ui.network_environment_china")},
  ])

  onMounted(async () => {
    try {
      market.downloadSource = await pluginMarketApi.getSource()
    } catch (error) {
      // The caller decides how to tell of this; the store keeps the source it had.
      onUnreadable(error)
    }
  })

  async function choose(value: string) {
    // Any string may come in. One that isn't a region finds nothing, and the call ends without a
    // message.
    const chosen = regions.value.find(other => other.value === value)?.value
    if (!chosen || chosen === region.value || isBusy.value) return
    isChanging.value = true
    try {
      await market.setDownloadSource(chosen)
      showMessage("success", t("ui.network_environment_saved"))
    } catch (error) {
      showMessage("error", failureText(error))
    } finally {
      isChanging.value = false
    }
  }

  return {region, regions, isBusy, choose}
}
