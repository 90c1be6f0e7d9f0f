import ExpoModulesCore
import StoreKit

/// The native half of `src/platform/storefront/`.
public class StoreCountryModule: Module {
  private var watching: Task<Void, Never>?

  public func definition() -> ModuleDefinition {
    Name("StoreCountry")
    Events("change")

    AsyncFunction("read") { () async -> String? in
      await Storefront.current?.countryCode
    }

    OnStartObserving {
      self.watching = Task { [weak self] in
        for await _ in Storefront.updates {
          self?.sendEvent("change")
        }
      }
    }

    OnStopObserving {
      self.watching?.cancel()
    }

    OnDestroy {
      self.watching?.cancel()
    }
  }
}
