#include "driver/tagdefs/bar_type.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/tags/tag_text.h"
#include <algorithm>

void CountedListC::SetLength(int length) {
    if (length < 0 || length > MaxLength) ThrowError(PixError::Parameter);
    std::vector<int> values = Stored();
    values.resize(length);
    StoreAll(std::move(values));
}
void CountedListC::StoreAll(std::vector<int> values) {
    const ChangesOf own(*this);
    if (values == Stored()) return;
    Store(std::move(values));
    driver.UserPreference.OnSettingChanged();
}

std::string ListCountC::StoredText() { return ToText(Read(0)); }

void BarTypeC::WriteOwn(int index, const int& code) {
    if (code == AllTypes) return StoreAll({Ean8, Ean13, Code39, Interleaved25, Codabar, UpcE, Code128, UpcA});
    if (code == NoType) return StoreAll({NoType});
    Stored(index); // the list has such an entry
    std::vector<int> codes = Stored();
    codes[index] = code;
    StoreAll(std::move(codes));
}
void BarTypeC::AddType(int code) {
    if (code == AllTypes || code == NoType) return Write(0, code);
    std::vector<int> codes = Stored();
    if (std::ranges::count(codes, code) > 0) return;
    if (codes == std::vector<int>{NoType}) codes.clear();
    codes.push_back(code);
    StoreAll(std::move(codes));
}
void BarTypeC::RemoveType(int code) {
    if (code == AllTypes || code == NoType) return Write(0, code == AllTypes ? NoType : AllTypes);
    std::vector<int> codes = Stored();
    std::erase(codes, code);
    if (codes.empty()) codes.push_back(NoType);
    StoreAll(std::move(codes));
}
bool BarTypeC::HasType(int code) { return IsEnabled() && std::ranges::count(Stored(), code) > 0; }
